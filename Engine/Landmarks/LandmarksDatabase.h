// The file of a landmark store (".lmk"), a record database: whose store it is, its landmarks, where they lie, and its
// categories.
//
// Whoever changes it calls Flush at the end. What was written before a failure stays. A landmark that can't be added,
// changed or removed, be it for want of memory, is there as before, but may have lost categories.
#pragma once

#include "Engine/JSR293/Landmarks/JSRLandmarksCategoriesTable.h"
#include "Engine/Landmarks/LandmarkStoreHeader.h"
#include "Engine/Landmarks/LandmarksSpatialIndex.h"
#include "Engine/Landmarks/LandmarksTable.h"

class CLandmarksDatabase : public z48PHeapObject {
public:
    // Makes a new file, in one piece or not at all.
    static bool Create(z48PWTextRef path, const TLandmarkStoreHeader& header);
    // A file some of which can't be read is made anew of the rest, and kept as "NAME.damaged". For one that nobody has
    // open. False when there was nothing to do, or it can't be done now.
    static bool Repair(z48PWTextRef path);
    // A file that may not be changed can still be read.
    bool Open(z48PWTextRef path, bool readOnly = false);
    // Without saving what has not been flushed.
    void Discard() { m_file.Discard(); }
    bool IsOpen() const { return m_file.is_open(); }
    bool Flush() { return m_file.Flush(); }

    const TLandmarkStoreHeader& GetHeader() const { return m_file.header; }
    bool MakePublic();

    bool ReadLandmark(int32_t id, z48ApiImpl::CLandmarkImpl& landmark,
                      z48ApiImpl::ELandmarkFields fields = z48ApiImpl::ELandmarkFields::All);
    // In the order in which they came into the category. False when there is no such one, or it can't be read.
    bool GetCategoryLandmark(int32_t categoryId, int32_t index, z48Api::ILandmark& landmark);
    // Gives the landmark its id.
    bool AddLandmark(z48ApiImpl::CLandmarkImpl& landmark);
    bool UpdateLandmark(z48ApiImpl::CLandmarkImpl& landmark);
    // Also from all its categories.
    bool RemoveLandmark(int32_t id);

    CLandmarksTable& GetLandmarks() { return m_landmarks; }
    CLandmarksSpatialIndex& GetPlaces() { return m_places; }
    CLandmarksCategoriesTable& GetCategories() { return m_categories; }

private:
    class CFile final : public z48PDbDatabase {
    public:
        ~CFile() override;
        using z48PDbDatabase::WriteHeader;

        TLandmarkStoreHeader header;

    private:
        bool ReadOwnerHeader(z48PStream& stream) override;
        bool WriteOwnerHeader(z48PStream& stream) override;
    };

    bool OpenTables();
    // Of a landmark that stays where it was, as far as that can be written.
    void PutBack(const TLandmarkSpot& spot);
    // In memory.
    bool BeginDraft(const TLandmarkStoreHeader& header);
    bool SaveDraft(z48PWTextRef path);
    bool IsWhole();
    void TakeRest(CLandmarksDatabase& damaged);

    CFile m_file;
    CLandmarksTable m_landmarks;
    CLandmarksSpatialIndex m_places;
    CLandmarksCategoriesTable m_categories;
};
