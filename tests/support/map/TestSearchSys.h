// What routes and searches share, for as long as a test needs it. It may be there already.
#pragma once

#include "SearchSys/src/Common/SearchSys.h"

class TestSearchSys {
public:
    TestSearchSys() : m_isOwn(!CSearchSys::GetInstance()) {
        if (m_isOwn) CSearchSys::Create();
    }
    ~TestSearchSys() {
        if (m_isOwn) CSearchSys::Destroy();
    }

private:
    const bool m_isOwn;
};
