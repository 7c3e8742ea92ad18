package com.kvo.velmor.tests;

/** Tests that begin with the town on a surface. GL must refuse nothing of what the engine asks. */
class TownSuite extends Suite {
    int[] town;

    @Override
    void setUp() {
        super.setUp();
        start();
        town = showTown();
    }

    @Override
    void tearDown() {
        int refused = phone.getSurface() == null ? 0 : phone.getSurface().getRefusedCalls();
        super.tearDown();
        expect(refused, 0, "the number of frames with GL errors");
    }
}
