// Searches for places by a text through the local search service, near a position when there is one. Engine thread
// only.
#pragma once

#include "Engine/ApiImpl/Search/Searchable.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Platform/Internet/WebRequest.h"

namespace z48Api {
class IServicesManager;
}

// What the service has found, in its order.
class CLocalSearchResultSet final : public ISearchResultSource {
public:
    // Adds the places of a reply; those without a position are left out. False when the reply is broken.
    bool Read(const z48PAString& reply);
    void Clear() { m_places.clear(); }

    int32_t GetCount() const override { return static_cast<int32_t>(m_places.size()); }
    bool FillResult(int32_t index, z48ApiImpl::CLandmarkImpl& landmark, uint32_t fields) override;

private:
    z48std::vector<z48ApiImpl::CLandmarkImpl> m_places;
};

class CGoogleLocalSearch final : public z48PHeapObject, public ISearchable, private IWebRequestOwner {
public:
    explicit CGoogleLocalSearch(z48Api::IServicesManager& engine) : m_engine(engine) {}

    int32_t GetSearchableType() const override { return kLocalSearch; }
    CLocalSearchResultSet& GetResultSource() override { return m_results; }

    void SetMaxDistance(int32_t metres) override { m_radius = metres < 1 ? kUsualRadius : metres; }
    void SetMaxResults(int32_t count) override { m_maxResults = count < 1 ? kUsualResults : count; }
    // It holds for all later searches.
    void SetPosition(const vec2i& point) override;

    // A search that can't begin has failed when these return. While one runs, another ends both.
    void AsyncSearchAround(const vec2i& point, ISearchListener* listener, const z48Api::IString* text) override;
    void AsyncSearchText(const z48ApiImpl::CStringImpl& text, ISearchListener* listener) override;
    void Cancel(TAlgErrors error) override;

    bool IsFinished() const override { return !m_request.IsRunning(); }
    TAlgErrors GetError() const override { return m_error; }
    TAlgErrors GetHint() const override { return TAlgErrors::Found; }

private:
    static constexpr int32_t kLocalSearch = 8;
    static constexpr int32_t kUsualRadius = 100, kUsualResults = 40;

    TAlgErrors Send(z48PWTextRef text);
    int32_t OnReply(int32_t code, IWebReply* reply) override;
    void Finish(TAlgErrors error);

    z48Api::IServicesManager& m_engine;
    int32_t m_radius = kUsualRadius;
    int32_t m_maxResults = kUsualResults;
    z48ApiImpl::CCoordinatesImpl m_position;
    ISearchListener* m_listener = nullptr;
    TAlgErrors m_error = TAlgErrors::None;
    CLocalSearchResultSet m_results;
    z48PWebRequest m_request{*this, 250};
};
