// A small text file of named values in sections, in the manner of INI files. It may be masked, so that it is no plain
// text on the storage card; that keeps nothing secret.
//
// A profile is either read or written anew. What is written reaches the file when the profile is closed: the old file
// stays until the new one is complete. Names of sections and keys are compared without regard to case.
#pragma once

#include <cstdint>
#include <string_view>

#include "Platform/IO/MemStream.h"
#include "Platform/Text/DString.h"

class z48PProfileFile : public z48PHeapObject {
public:
    explicit z48PProfileFile(z48PWTextRef path) : m_path(path) {}
    ~z48PProfileFile();
    z48PProfileFile(const z48PProfileFile&) = delete;
    z48PProfileFile& operator=(const z48PProfileFile&) = delete;

    const z48PWString& GetPath() const { return m_path; }
    void SetPath(z48PWTextRef path) { m_path.Assign(path); }

    bool OpenRead();
    bool Create(bool scramble);
    bool IsOpen() const { return m_data.IsOpen(); }
    // False when what was written could not be saved.
    bool Close();

    // Begins a section, or goes to it when reading. Without one, the keys before the first section are found.
    bool SetSection(z48PATextRef name);

    uint32_t CountKeys() const;
    // Empty when there is no such key.
    void GetKeyName(uint32_t index, z48PAStringBase& name) const;
    // False, with the value as it was, when the key is not in the section.
    bool GetString(z48PATextRef name, z48PAStringBase& value) const;
    bool GetInt(z48PATextRef name, int32_t& value) const;
    bool GetUInt(z48PATextRef name, uint32_t& value) const;
    bool GetFloat(z48PATextRef name, float& value) const;
    bool GetDouble(z48PATextRef name, double& value) const;

    bool WriteString(z48PATextRef name, z48PATextRef value);
    bool WriteInt(z48PATextRef name, int32_t value);
    bool WriteUInt(z48PATextRef name, uint32_t value);
    // With that many decimals.
    bool WriteFloat(z48PATextRef name, float value, int32_t precision);
    bool WriteDouble(z48PATextRef name, double value, int32_t precision);
    bool WriteComment(z48PATextRef text);

private:
    std::string_view TextFrom(uint32_t offset) const;
    bool FindKey(z48PATextRef name, z48PAString& value) const;
    bool WriteText(const z48PAStringBase& text);
    bool WriteKey(z48PATextRef name, z48PATextRef value, const char* lineEnd);
    bool Save();

    z48PWString m_path;
    z48PBinMem m_data;  // the file; unmasked when reading
    bool m_writing = false;
    uint32_t m_textStart = 0;     // behind the header of a masked file
    uint32_t m_sectionStart = 0;  // behind the header of the selected section
    uint8_t m_mask = 0;           // 0 is plain
};
