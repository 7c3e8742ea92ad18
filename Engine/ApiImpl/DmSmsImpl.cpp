/*
 * Turns one place or a short route into message text and back, with CMessageWriter and
 * CMessageReader as the two halves of one line format. Writing builds the whole text around two
 * placeholder characters and puts the checksum there last. Reading checks marker and checksum
 * first, then takes the lines in the order in which they were written, so a change to the order on
 * one side needs the same change on the other. Each writer or reader serves one message. Inside
 * serialize and deserialize, running out of memory is thrown and becomes a result code in
 * CatchOutOfMemory.
 */
#include "Engine/ApiImpl/DmSmsImpl.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Text/NumberText.h"

using namespace z48Api;

namespace z48ApiImpl {

namespace {

using TMessageText = std::basic_string<char16_t, std::char_traits<char16_t>, z48std::allocator<char16_t>>;

constexpr std::u16string_view kLocationMarker = u"@Z48L1";
constexpr std::u16string_view kRouteMarker = u"@Z48R1";
// The reader ends a line at either character. The writer ends lines with the line feed alone.
constexpr std::u16string_view kMessageLineEnds = u"\n\u2029";
// Both markers have six characters, so in either kind the digits stand at 6 and 7, the line feed
// at 8 and the body begins at 9.
constexpr size_t kChecksumAt = 6;
constexpr size_t kBodyAt = 9;
// This also keeps the later cuts at 6 and 9 within the text.
constexpr size_t kShortestMessage = 14;
constexpr int32_t kMaxMessagePoints = 5;

// Its two digits, the low one first; none for a text without a body. From the first line feed on it takes as many bytes
// as there are characters, so it covers only half of the body. Other phones count the same way.
std::optional<std::array<char16_t, 2>> GetMessageChecksum(std::u16string_view text) {
    const size_t start = text.find(u'\n', 1);
    if (start == text.npos || start + 1 == text.size()) return std::nullopt;
    uint32_t sum = 0;
    // Each character gives its low byte, then its high byte, beginning with the line feed itself.
    // For the body "A" and a line feed the count is 2, so only the first line feed is read: 0x0A
    // and 0x00 give the sum 0x0A and the digits "A0". An unshifted character also brings its high
    // byte into the upper bits of the sum, which the masks below drop.
    for (size_t byte = 0; byte < text.size() - 1 - start; ++byte) sum ^= text[start + byte / 2] >> (byte % 2 * 8);
    constexpr char16_t kDigits[] = u"0123456789ABCDEF";
    return std::array{kDigits[sum & 15], kDigits[sum >> 4 & 15]};
}

bool IsLocationMessage(std::u16string_view text) {
    if (text.size() < kShortestMessage) return false;
    if (!text.starts_with(kLocationMarker) && !text.starts_with(kRouteMarker)) return false;
    const auto checksum = GetMessageChecksum(text);
    // A text with no line feed, or with nothing behind the first one, has no checksum to compare
    // and passes on its marker and length. The digits must be upper case, as the writer makes
    // them.
    return !checksum || std::ranges::equal(*checksum, text.substr(kChecksumAt, 2));
}

// ---- Writing

class CMessageWriter {
public:
    // Each item takes its line even when it is empty, because deserializeLocation knows the items
    // only by their position.
    void serializeLocation(const ILandmark& landmark, const IString& provider) {
        Begin(kLocationMarker, landmark.GetName(), provider);
        AddCoordinates(landmark);
        AddLine(u"");  // the description is not sent
        const IAddressInfo& address = landmark.GetAddressInfo();
        AddLine(GetStreetLine(address));
        AddLine(TextOf(address.GetField(IAddressInfo::PostalCode)));
        AddLine(TextOf(address.GetField(IAddressInfo::City)));
        AddContacts(landmark.GetContactInfo(), IContactInfo::Telephone, 2);
        AddContacts(landmark.GetContactInfo(), IContactInfo::Web, 1);
    }

    // Of a longer route the first four points and the last.
    bool serializeRoute(const ILandmarkList& points, const IString& name, const IString& provider) {
        const int32_t count = std::min(points.GetCount(), kMaxMessagePoints);
        if (count < 2) return false;
        Begin(kRouteMarker, name, provider);
        for (int32_t i = 0; i < count; ++i) {
            // With seven points the indexes are 0, 1, 2, 3 and 6, so the destination is kept and
            // the points before it are dropped.
            const ILandmark* point = points.Get(i + 1 < count ? i : points.GetCount() - 1);
            const TMessageText label = point ? GetLabel(*point) : TMessageText();
            // A point without any label cannot be sent: the reader skips an empty label line and
            // would take the coordinates for the next label.
            if (label.empty()) return false;
            AddLine(label);
            AddCoordinates(*point);
        }
        return true;
    }

    EApiResult Finish(IString& text, const IString& extra) {
        if (extra.GetLength() > 0) AddLine(TextOf(extra));
        // The extra line has to be in place by now, since the length of the text decides how much
        // is summed. The digits stand before the first line feed and so do not change their own
        // sum. There is always a checksum here, as Begin has written a body.
        std::ranges::copy(*GetMessageChecksum(m_text), m_text.begin() + kChecksumAt);
        return text.Assign(m_text.data(), static_cast<int32_t>(m_text.size()));
    }

private:
    // Street "Main", number "5" and extension "b" give "Main 5 b". Without a street the line
    // starts with a blank, which GetLabel takes off.
    static TMessageText GetStreetLine(const IAddressInfo& address) {
        TMessageText line(TextOf(address.GetField(IAddressInfo::Street)).View());
        for (const int32_t field : {IAddressInfo::HouseNumber, IAddressInfo::Extension}) {
            const z48PWTextRef part = TextOf(address.GetField(field));
            if (!part.IsEmpty()) line.append(u" ").append(part.View());
        }
        return line;
    }

    // Takes the name first, then the street line, then the city. The result is empty when all of
    // them are.
    static TMessageText GetLabel(const ILandmark& point) {
        if (point.GetName().GetLength() > 0) return TMessageText(TextOf(point.GetName()).View());
        const IAddressInfo& address = point.GetAddressInfo();
        TMessageText street = GetStreetLine(address);
        if (street.empty()) return TMessageText(TextOf(address.GetField(IAddressInfo::City)).View());
        if (address.GetField(IAddressInfo::Street).GetLength() == 0) street.erase(0, 1);
        return street;
    }

    void Begin(std::u16string_view marker, const IString& name, const IString& provider) {
        // The two X hold the place of the checksum until Finish overwrites them.
        m_text.assign(marker).append(u"XX\n");
        AddLine(TextOf(name));
        AddLine(TextOf(provider));
    }

    // A line end within would move all that follows, and another place would be read.
    void AddLine(z48PWTextRef line) {
        for (const char16_t unit : line.View()) m_text += kMessageLineEnds.find(unit) == m_text.npos ? unit : u' ';
        m_text += u'\n';
    }

    void AddDegrees(double degrees, char16_t positive, char16_t negative) {
        z48PWText<32> number;
        // The sign is left to the letter. 13.4 becomes "13.400000", then "13.4" and "13.4E". Zeros
        // go before the point, so 10 becomes "10." and then "10" and keeps its own zero. Zero
        // degrees get the positive letter.
        number.Format(u"%.6f", std::abs(degrees));
        number.TrimRightChar(u'0');
        number.TrimRightChar(u'.');
        m_text.append(number.View()) += degrees >= 0 ? positive : negative;
    }

    void AddCoordinates(const ILandmark& landmark) {
        const ICoordinates& place = landmark.GetQualifiedCoordinates().GetCoordinates();
        AddDegrees(place.GetLatitude(), u'N', u'S');
        m_text += u' ';
        AddDegrees(place.GetLongitude(), u'E', u'W');
        m_text += u'\n';
    }

    void AddContacts(const IContactInfo& contact, int32_t type, int32_t lines) {
        for (int32_t i = 0; i < contact.GetCount() && lines > 0; ++i) {
            if (contact.GetType(i) != type) continue;
            AddLine(TextOf(contact.GetValue(i)));
            --lines;
        }
        // Fills up with empty lines, so one telephone number of two is followed by one empty line
        // and the web address stays in its place. Entries beyond the limit are left out.
        m_text.append(static_cast<size_t>(lines), u'\n');
    }

    TMessageText m_text;
};

// ---- Reading

class CMessageReader {
public:
    CMessageReader(IString& routeName, IString& provider, IString& extra)
        : m_routeName(routeName), m_provider(provider), m_extra(extra) {}

    // The text may be one of the three that are filled.
    EApiResult Read(ILandmarkList& landmarks, std::u16string_view text) {
        landmarks.Clear();
        if (!IsLocationMessage(text)) return KBadArgument;
        // The copy must come before the three strings are emptied, and m_rest points into it, so
        // m_rest is valid only during this call.
        const TMessageText message(text);
        m_rest = std::u16string_view(message).substr(kBodyAt);
        // Emptied first, so that an item the message lacks does not keep an old value. For a
        // location the route name stays empty.
        for (IString* item : {&m_routeName, &m_provider, &m_extra}) ThrowIfOutOfMemory(item->Assign(NoText()));
        if (message.starts_with(kRouteMarker)) return deserializeRoute(landmarks);
        CLandmarkImpl landmark;
        const EApiResult code = deserializeLocation(landmark);
        // A location enters the list only when all its lines were read. A route adds its points
        // one by one, so a failure can leave some of them in the list.
        return code ? code : landmarks.Add(landmark);
    }

private:
    // Behind the end lines are empty.
    CStringImpl ReadLine() {
        const std::u16string_view line = m_rest.substr(0, m_rest.find_first_of(kMessageLineEnds));
        // Takes the line end along. The minimum is for a last line without one, where size + 1
        // would go past the end.
        m_rest.remove_prefix(std::min(line.size() + 1, m_rest.size()));
        return CStringImpl(line);
    }

    // "13.4E"
    static std::optional<double> ParseDegrees(std::u16string_view text, char16_t positive, char16_t negative,
                                              double limit) {
        if (text.size() < 2 || (text.back() != positive && text.back() != negative)) return std::nullopt;
        const std::u16string_view number = text.substr(0, text.size() - 1);
        const double degrees = z48ParseDouble(number);
        // Only digits and a point may stand before the letter, so a sign or an exponent is refused
        // and the limit needs no lower side. For latitude "90N" passes and "91N" does not.
        if (number.find_first_not_of(u"0123456789.") != number.npos || degrees > limit) return std::nullopt;
        return text.back() == negative ? -degrees : degrees;
    }

    // Uses up one line whether it succeeds or not. The first blank divides the two numbers, and a
    // second one fails as part of the longitude.
    EApiResult ReadCoordinates(ILandmark& landmark) {
        const CStringImpl line = ReadLine();
        const std::u16string_view text = line.Text().View();
        const size_t blank = text.find(u' ');
        if (blank == text.npos) return KBadArgument;
        const std::optional<double> latitude = ParseDegrees(text.substr(0, blank), u'N', u'S', 90);
        const std::optional<double> longitude = ParseDegrees(text.substr(blank + 1), u'E', u'W', 180);
        if (!latitude || !longitude) return KBadArgument;
        landmark.GetQualifiedCoordinates().GetCoordinates().Set(*latitude, *longitude, 0);
        return KNoError;
    }

    EApiResult ReadAddress(IAddressInfo& address) {
        return CatchOutOfMemory([&] {
            for (const int32_t field : {IAddressInfo::Street, IAddressInfo::PostalCode, IAddressInfo::City}) {
                address.SetField(ReadLine(), field);
            }
            return KNoError;
        });
    }

    EApiResult ReadContact(IContactInfo& contact) {
        for (const int32_t type : {IContactInfo::Telephone, IContactInfo::Telephone, IContactInfo::Web}) {
            const CStringImpl value = ReadLine(), label(type == IContactInfo::Web ? u"URI" : u"Tel");
            // An empty line is used up but adds no contact.
            if (const EApiResult code = value.GetLength() > 0 ? contact.Add(type, value, label) : KNoError) return code;
        }
        return KNoError;
    }

    EApiResult deserializeLocation(ILandmark& landmark) {
        EApiResult result = KNoError;
        const auto step = [&result](const char16_t* name, EApiResult code) {
            result = code;
            if (!code) return true;
            z48PRaise(z48PException::excInvalidValue, code, __LINE__, Z48_SOURCE, name);
            Z48_LOG(Error, "DM::deserializeLocation() - error reading %s (%d).",
                    z48PAString(z48PWTextRef(name)).c_str(), static_cast<int>(code));
            return false;
        };
        // The chain stops at the first step that fails, and result then holds its code. The reads
        // happen while the arguments are evaluated, so the order of the steps is the order of the
        // lines.
        const bool isRead = step(u"location name", landmark.SetName(ReadLine())) &&
                            step(u"provider name", m_provider.Assign(ReadLine()) ? KFailed : KNoError) &&
                            step(u"coordinates", ReadCoordinates(landmark)) &&
                            step(u"description", landmark.SetDescription(ReadLine())) &&
                            step(u"address", ReadAddress(landmark.GetAddressInfo())) &&
                            step(u"contact", ReadContact(landmark.GetContactInfo())) &&
                            step(u"extra info", m_extra.Assign(ReadLine()) ? KFailed : KNoError);
        return isRead ? KNoError : result;
    }

    EApiResult deserializeRoute(ILandmarkList& points) {
        if (m_routeName.Assign(ReadLine()) || m_provider.Assign(ReadLine())) return KOutOfMemory;
        // An empty label line uses up a pass too.
        for (int32_t pass = 0; pass < kMaxMessagePoints && !m_rest.empty(); ++pass) {
            const CStringImpl label = ReadLine();
            if (label.GetLength() == 0) continue;
            CLandmarkImpl point;
            if (const EApiResult code = point.SetName(label)) return code;
            // A label without coordinates is the extra information.
            const bool isPoint = ReadCoordinates(point) == KNoError;
            // The first two passes have to give points. In a route of two points with extra
            // information, the third pass reads that text as a label, finds no coordinates behind
            // it and stores it in m_extra.
            if (!isPoint && pass < 2) return KBadArgument;
            if (const EApiResult code = isPoint ? points.Add(point) : m_extra.Assign(label)) return code;
        }
        return points.GetCount() < 2 ? KBadArgument : KNoError;
    }

    IString& m_routeName;
    IString& m_provider;
    IString& m_extra;
    std::u16string_view m_rest;
};

const char16_t* ReadMessageFile(ILandmarkList& landmarks, z48PWTextRef path) {
    z48PBinFile file(path, z48PBinFile::ReadOnly);
    if (!file.IsOpen()) return u"File not found";
    char16_t units[2048];
    // At most 4096 bytes are read, and an odd last byte is dropped by the division below.
    const uint32_t bytes = file.Read(units, sizeof units);
    if (bytes == 0) return u"Read error";

    CStringImpl routeName, provider, extra;
    const z48PWTextRef text(units, bytes / 2);
    switch (CatchOutOfMemory([&] { return CMessageReader(routeName, provider, extra).Read(landmarks, text.View()); })) {
        case KNoError:
            return u"The SMS is OK";
        case KBadArgument:
            return u"Format Not Recognized";
        case KOutOfMemory:
            return u"Not Enough Memory";
        default:
            return u"Unknown error";
    }
}

}  // namespace

EApiResult CDmSmsImpl::serialize(IString& text, const ILandmarkList& landmarks, const IString& routeName,
                                 const IString& providerName, const IString& extraInfo) {
    return CatchOutOfMemory([&] {
        CMessageWriter writer;
        // One landmark makes a location, which carries its own name and not routeName. An empty
        // list, or a single entry that is null, goes to serializeRoute and is refused there. The
        // text is assigned only in Finish, so a refusal leaves it as it was.
        if (const ILandmark* location = landmarks.GetCount() == 1 ? landmarks.Get(0) : nullptr) {
            writer.serializeLocation(*location, providerName);
        } else if (!writer.serializeRoute(landmarks, routeName, providerName)) {
            return KBadArgument;
        }
        return writer.Finish(text, extraInfo);
    });
}

EApiResult CDmSmsImpl::deserialize(ILandmarkList*& landmarks, IString& routeName, IString& providerName,
                                   IString& extraInfo, const IString& text) {
    // The new list stays with the caller even when reading fails afterwards; nothing here frees
    // it.
    if (const EApiResult code = Make<CLandmarkList>(landmarks)) return code;
    return CatchOutOfMemory(
        [&] { return CMessageReader(routeName, providerName, extraInfo).Read(*landmarks, TextOf(text).View()); });
}

void CDmSmsImpl::deserializeFile(ILandmarkList& landmarks, IString& status, const IString& path) {
    // Failure to store the status is thrown to the caller, as there is no result code to return.
    ThrowIfOutOfMemory(status.Assign(CStringImpl(ReadMessageFile(landmarks, TextOf(path)))));
}

bool CDmSmsImpl::writeTestFile(const IString& path, const ILandmarkList& landmarks) {
    CStringImpl text;
    if (serialize(text, landmarks, CStringImpl(u"Test"), CStringImpl(u"Z48"), CStringImpl(u"<<EXTRA>>"))) return false;
    z48PFileReplacement file(TextOf(path));
    // Commit is reached only after the whole text was written.
    return file.IsOpen() && file.GetFile().WriteText(TextOf(text)) && file.Commit();
}

}  // namespace z48ApiImpl
