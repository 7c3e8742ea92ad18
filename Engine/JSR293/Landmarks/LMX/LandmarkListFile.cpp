// The file of a short list of landmarks. It has neither signature nor version: an int32 count, then for each landmark
//
//     int32      its id, the id of its store
//     double     latitude, longitude, altitude, horizontal and vertical accuracy
//     double     latitude, longitude and altitude of the first corner of its area, then of the second
//     uint32     icon
//     text       the 18 fields of the address, name, description, picture
//     int64      time in microseconds
//     int32      count of contact entries; of each a byte for the type, the value and the label
//     int32      count of free texts; the texts
//
// A text is UTF-16 behind a uint16 count of its bytes.
#include <algorithm>

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/JSR293/Landmarks/LMX/LmxConverter.h"
#include "Platform/IO/FileUtils.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

// After the first failure it writes nothing more.
class CListFileWriter {
public:
    explicit CListFileWriter(z48PStream& stream) : m_stream(stream) {}

    bool WriteList(const ILandmarkList& landmarks) {
        Write(landmarks.GetCount());
        CLandmarkImpl landmark;
        for (int32_t i = 0; m_ok && i < landmarks.GetCount(); ++i) {
            m_ok = landmarks.Get(landmark, i) == KNoError;
            WritePlace(landmark);
            WriteDetails(landmark);
        }
        return m_ok;
    }

private:
    static constexpr int32_t kMaxUnits = 0x7FFF;

    template <class T>
    void Write(T value) {
        m_ok = m_ok && m_stream.Write(value);
    }

    void WriteText(const IString& text) {
        const auto bytes = static_cast<uint16_t>(2 * std::min(text.GetLength(), kMaxUnits));
        Write(bytes);
        m_ok = m_ok && (bytes == 0 || m_stream.Write(text.GetData(), bytes) == bytes);
    }

    void WritePoint(const ICoordinates& point) {
        for (const double value : {point.GetLatitude(), point.GetLongitude(), point.GetAltitude()}) Write(value);
    }

    void WritePlace(const CLandmarkImpl& landmark) {
        Write(landmark.GetId());
        Write(landmark.GetStoreId());
        const IQualifiedCoordinates& place = landmark.GetQualifiedCoordinates();
        WritePoint(place.GetCoordinates());
        Write(place.GetHorizontalAccuracy());
        Write(place.GetVerticalAccuracy());
        WritePoint(landmark.GetArea().GetFirstCorner());
        WritePoint(landmark.GetArea().GetSecondCorner());
        Write(landmark.GetIcon().GetId());
    }

    void WriteDetails(const CLandmarkImpl& landmark) {
        for (int32_t i = 0; i < IAddressInfo::FieldCount; ++i) WriteText(landmark.GetAddressInfo().GetField(i));
        WriteText(landmark.GetName());
        WriteText(landmark.GetDescription());
        WriteText(landmark.GetPicturePath());
        Write(landmark.GetTimestamp().GetTime().GetMicroseconds());
        const IContactInfo& contact = landmark.GetContactInfo();
        Write(contact.GetCount());
        for (int32_t i = 0; i < contact.GetCount(); ++i) {
            Write(static_cast<uint8_t>(contact.GetType(i)));
            WriteText(contact.GetValue(i));
            WriteText(contact.GetLabel(i));
        }
        Write(landmark.GetTextList().GetCount());
        for (const IString& text : landmark.GetTextList()) WriteText(text);
    }

    z48PStream& m_stream;
    bool m_ok = true;
};

// After the first failure everything reads as 0 or empty. Whatever is counted takes bytes, so a wrong count ends with
// the file.
class CListFileReader {
public:
    explicit CListFileReader(z48PStream& stream) : m_stream(stream) {}

    EApiResult ReadList(ILandmarkList& landmarks) {
        for (auto count = Read<int32_t>(); count > 0 && !m_code; --count) {
            CLandmarkImpl landmark;
            ReadPlace(landmark);
            ReadDetails(landmark);
            if (!m_code) Note(landmarks.Add(landmark));
        }
        return m_code;
    }

private:
    void Note(EApiResult code) {
        if (!m_code) m_code = code;
    }

    template <class T>
    T Read() {
        T value{};
        if (!m_code && !m_stream.Read(value)) Note(KIoError);
        return m_code ? T{} : value;
    }

    CStringImpl ReadText() {
        CStringImpl text;
        const auto bytes = Read<uint16_t>();
        if (bytes == 0) return text;
        m_units.resize(bytes / 2 + 1);
        Note(m_stream.Read(m_units.data(), bytes) == bytes ? text.Assign(m_units.data(), bytes / 2) : KIoError);
        return text;
    }

    CCoordinatesImpl ReadPoint() { return {Read<double>(), Read<double>(), Read<double>()}; }

    void ReadPlace(CLandmarkImpl& landmark) {
        landmark.SetId(Read<int32_t>());
        landmark.SetStoreId(Read<int32_t>());
        IQualifiedCoordinates& place = landmark.GetQualifiedCoordinates();
        place.GetCoordinates().Assign(ReadPoint());
        place.SetHorizontalAccuracy(Read<double>());
        place.SetVerticalAccuracy(Read<double>());
        const CCoordinatesImpl firstCorner = ReadPoint();
        landmark.SetArea(CRectangleGeographicArea(firstCorner, ReadPoint()));
        landmark.SetIcon(IconImpl(Read<int32_t>()));
    }

    void ReadDetails(CLandmarkImpl& landmark) {
        for (int32_t i = 0; i < IAddressInfo::FieldCount; ++i) landmark.GetAddressInfo().SetField(ReadText(), i);
        Note(landmark.SetName(ReadText()));
        Note(landmark.SetDescription(ReadText()));
        Note(landmark.SetPicturePath(ReadText()));
        landmark.SetTimestamp(CTimeImpl(z48PTime(Read<int64_t>())));
        for (auto count = Read<int32_t>(); count > 0 && !m_code; --count) {
            const auto type = Read<uint8_t>();
            const CStringImpl value = ReadText();
            Note(landmark.GetContactInfo().Add(type, value, ReadText()));
        }
        CLandmarkImpl::TTexts texts;
        for (auto count = Read<int32_t>(); count > 0 && !m_code; --count) Note(texts.Add(ReadText()));
        landmark.SetTexts(texts);
    }

    z48PStream& m_stream;
    EApiResult m_code = KNoError;
    z48std::vector<char16_t> m_units;
};

}  // namespace

EApiResult CLmxConverter::WriteListFile(z48PWTextRef path, const ILandmarkList& landmarks, bool overwrite) {
    return CatchOutOfMemory([&] {
        if (!overwrite && z48PFileUtils::GetFileSize(path) >= 0) return KAlreadyExists;
        z48PFileReplacement file(path);
        const bool written = file.IsOpen() && CListFileWriter(file.GetFile()).WriteList(landmarks) && file.Commit();
        return written ? KNoError : z48GetLastErrorCode();
    });
}

EApiResult CLmxConverter::ReadListFile(ILandmarkList& landmarks, z48PWTextRef path) {
    return CatchOutOfMemory([&] {
        z48PBinFile file(path, z48PBinFile::ReadOnly);
        // A file that is only out of reach must not pass for an empty list, which would be saved over it.
        if (!file.IsOpen()) return z48PFileUtils::GetFileSize(path) < 0 ? KNoError : KIoError;
        return CListFileReader(file).ReadList(landmarks);
    });
}
