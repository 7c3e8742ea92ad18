/** Begin with {@link com.kvo.velmor.engine.Native}: all that an application and the engine tell each other. */
package com.kvo.velmor.engine;
