// What a search goes through: the maps, the cities of the world and the landmark stores answer alike.
//
//     searchable.AsyncSearchText(text, &listener);
//     ...                                             // until IsFinished and IsResultReady
//     searchable.GetResultSource().FillResult(0, landmark, ISearchResultSource::kAllFields);
#pragma once

#include <cstdint>

#include "Platform/Geometry/Vector2.h"
#include "Platform/Text/StringImpl.h"
#include "SearchSys/inc/Common/AlgErrors.h"

namespace z48ApiImpl {
class CLandmarkImpl;
}

class ISearchable;

class ISearchListener {
public:
    virtual void OnSearchableFinished(ISearchable& searchable) = 0;

protected:
    ~ISearchListener() = default;
};

class ISearchResultSource {
public:
    enum EFields : uint32_t {
        Position = 1,  // with the distance
        Icon = 2,
        Category = 4,
        Texts = 8,  // description, address and contact
        Name = 16,
        SearchData = 32,  // the mark by which results are ordered, and what the next step of a search needs
    };
    static constexpr uint32_t kAllFields = 255;

    virtual int32_t GetCount() const = 0;
    // Sources may fill more than the wanted fields. False when there is no such result.
    virtual bool FillResult(int32_t index, z48ApiImpl::CLandmarkImpl& landmark, uint32_t fields) = 0;

protected:
    ~ISearchResultSource() = default;
};

class ISearchable {
public:
    static constexpr int32_t kMapLocations = 0, kWorldCities = 4;  // types

    virtual ~ISearchable() = default;
    virtual int32_t GetSearchableType() const = 0;
    virtual ISearchResultSource& GetResultSource() = 0;

    virtual void SetMaxDistance(int32_t) {}    // metres
    virtual void SetPosition(const vec2i&) {}  // near which places are wanted
    virtual void SetMaxResults(int32_t) {}

    // The listener may be null.
    virtual void AsyncSearchAround(const vec2i& point, ISearchListener* listener, const z48Api::IString* text) = 0;
    virtual void AsyncSearchText(const z48ApiImpl::CStringImpl& text, ISearchListener* listener) = 0;
    virtual void Cancel(TAlgErrors) {}  // with the error that the search is to end with

    virtual bool IsFinished() const { return true; }
    virtual bool IsResultReady() const { return true; }
    // Gives back the map that was searched. Its results go with it.
    virtual void ReleaseMap() {}
    virtual TAlgErrors GetError() const { return TAlgErrors::None; }
    virtual TAlgErrors GetHint() const { return TAlgErrors::Found; }
};
