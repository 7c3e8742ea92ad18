// What is installed, by the numbers that Java has for its lists.
#pragma once

#include <cstdint>

#include "native/Store/StoreSession.h"

class InstalledContent {
public:
    explicit InstalledContent(StoreSession& session) : m_session(session) {}

    // One list, or with 0 all of them with a heading before each.
    void GetItemList(int32_t kind, jobject task) const;

    // Null when there is no such item. Java knows it by its id, and by its place in the list.
    z48Api::IExtrasItem* GetExtrasItem(int32_t catalogId, int64_t id) const;
    z48Api::IExtrasItem* GetExtrasItem(int32_t catalogId, int32_t index) const;
    // For a voice that is in use another one steps in.
    z48Api::EApiResult DeleteContent(z48Api::IExtrasItem& item) const;

private:
    void GetContentList(jobject task) const;

    StoreSession& m_session;
};
