// The bundles in which items of the store, and what is installed, reach Java.
#pragma once

#include "Engine/Api/ContentStore.h"
#include "native/Jni/JNIBundle.h"

class JNIExtrasItem : public JNIBundle {
public:
    // Null leaves the bundle empty.
    bool Init(const z48Api::IExtrasItem* item);

    // Where it stands: in a catalogue of the store, or in a list of installed content.
    void SetLevel(int32_t catalogId, int32_t level);
    void SetInfo(int32_t catalogId, int32_t index, int32_t index2);
    // Of a heading without an item.
    void SetCatalog(const IString& name);
};

class JNIContentStoreItem final : public JNIExtrasItem {
public:
    bool Init(z48Api::IContentStoreItem* item);
};
