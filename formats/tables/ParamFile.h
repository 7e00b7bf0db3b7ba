// Typed table files (.tab): a line is one record, |KEYWORD|name|value|...|; blank lines and those that begin with # are left out.
// Imploded tables are expanded before they come here.
#pragma once
#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

enum class ParamKind : int32_t {
    FileName,
    String,
    Long,
    Integer,
    Split,
    BaseCode,
    Boolean,
    Date,
    Limit,
    LimitHit,
    Accounting,
    ACode,
    MenuURL,
    SpecCalendar,
    SpecTimezone,
    SpecExchange,
    SpecClass,
    SpecInstrument,
    // These two act while reading and are never handed out.
    ChangeDelimiter,
    ChangeComment,
    // From here on without a name.
    Service,
    Route,
    AuthRec,
    AuthDel,
    ExgCode,
    RtDelCode,
    DevBit,
    CaaGroup,
    CaaMember,
    Any = 255
};

enum ParamResult {
    kParamOk = 0,
    kParamEnd = -1,       // end of the file, or it cannot be opened
    kParamBadStart = -2,  // text before the first delimiter
    kParamOpenField = -3, // a field without its closing delimiter
    kParamBadKind = -4,
    kParamWrongFile = -5, // none open, or another one
    kParamNotWritten = -6
};

// A record's values, in the order of the line: its texts, its numbers (characters too) and its reals each for themselves.
struct ParamRecord {
    ParamKind kind = ParamKind::FileName;
    std::string name;
    std::vector<std::string> texts; // of MenuURL and the Spec kinds the first one repeats the name
    std::array<int32_t, 4> numbers{};
    std::array<double, 2> reals{};
    int month = 0, day = 0, year = 0; // Split, Date; the year 70 stays 70
    struct Range {
        uint32_t address = 0, mask = 0; // the first of the four numbers in the lowest byte
        bool operator==(const Range&) const = default;
    };
    std::array<Range, 2> ranges{}; // Route: from, to

    const std::string& Text(size_t index = 0) const; // "" when there is none
};

// One file at a time, held in memory. Delimiter and comment character belong to the object, since several tables are read at once.
class ParamFile {
public:
    // Readers differ in what "*" means as a service, and in the last kind they know.
    explicit ParamFile(int32_t anyService = 65535, ParamKind lastKind = ParamKind::CaaMember)
        : m_anyService(anyService), m_lastKind(lastKind) {}

    // Opens the file, or rewinds it when it is the open one, and reads its first record of that kind. `create` begins a missing file.
    int OpenAndRead(const std::string& path, ParamKind kind, ParamRecord& out, bool create = false);
    void OpenText(std::string text);                // a table that is in memory already; it can only be read
    int ReadNext(ParamKind kind, ParamRecord& out); // others are passed over; after an error the next call goes on behind that line
    int ReadNextAny(ParamRecord& out) { return ReadNext(ParamKind::Any, out); }
    int FindByName(const std::string& path, ParamKind kind, const std::string& name, ParamRecord& out, bool create = false);
    int FindByNameInOpenFile(ParamKind kind, const std::string& name, ParamRecord& out);
    void Close();
    bool IsOpen() const { return !m_path.empty(); }

    // Only the kinds up to SpecInstrument have a written form.
    int AppendRecord(const std::string& path, const ParamRecord& record, bool create = true);
    int DeleteRecord(const ParamRecord& record); // every equal one of the open file; the other lines stay as they are

private:
    int Open(const std::string& path, bool create);
    bool Rewind();
    bool NextLine(std::string_view& line);
    int ReadLine(std::string_view line, ParamKind kind, ParamRecord& out);

    const int32_t m_anyService;
    const ParamKind m_lastKind;
    std::string m_path, m_text;
    size_t m_position = 0;
    char m_delimiter = '|', m_comment = '#';
};

bool SameRecord(const ParamRecord& a, const ParamRecord& b);
uint32_t ParseDottedAddress(std::string_view text); // 0 when it is none
