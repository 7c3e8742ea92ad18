// The landmarks of a store by their ids, which are even numbers.
#pragma once

#include <optional>

#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/Landmarks/DatabaseRecords.h"
#include "Engine/Landmarks/LandmarksTextIndex.h"

class CLandmarksTable final : public CLandmarkStoreTable {
public:
    static constexpr char16_t kName[] = u"Landmarks.table";

    ~CLandmarksTable() override { Close(); }

    bool Create(z48PDbDatabase& database);
    bool Open(z48PDbDatabase& database);

    // Gives the landmark its id, above all that were there since the table was opened.
    bool Insert(z48ApiImpl::CLandmarkImpl& landmark);
    int32_t GetLastId() const { return z48Saturate<int32_t>(m_lastId); }
    // That of the next one, in a table that is filled in the order of the ids.
    void SetNextId(int32_t id) { m_lastId = static_cast<uint32_t>(id) - 2; }
    bool Update(z48ApiImpl::CLandmarkImpl& landmark);
    bool Remove(int32_t id);
    bool Has(int32_t id) { return static_cast<bool>(Find(static_cast<uint32_t>(id))); }
    bool Read(int32_t id, z48ApiImpl::CLandmarkImpl& landmark,
              z48ApiImpl::ELandmarkFields fields = z48ApiImpl::ELandmarkFields::All);

    int32_t GetCount() const { return z48Saturate<int32_t>(GetKeyCount()); }
    // These add to the ids: all, in their order, and those that contain the text, in the order of their texts.
    // False when some could not be read; the others are added all the same.
    [[nodiscard]] bool GetIds(z48std::vector<int32_t>& ids);
    [[nodiscard]] bool FindText(z48PWTextRef text, z48std::vector<int32_t>& ids);

private:
    bool WriteOwnerHeader(z48PStream& stream) override;
    bool ReadOwnerHeader(z48PStream& stream) override;
    bool CheckOwnerHeader() override;

    // Calls visit with the iterator of each landmark. False when a node can't be read: the walk ends there.
    template <class Visit>
    bool ForEach(Visit visit);
    void UpdateText(const z48ApiImpl::CLandmarkImpl& landmark);

    static constexpr char kVersion[5] = {'0', '2', '.', '0', '0'};

    char m_version[sizeof kVersion] = {};
    uint32_t m_lastId = 0;
    // Made by the first search, which reads every landmark for it, and dropped when memory runs out.
    std::optional<CLandmarksTextIndex> m_texts;
};
