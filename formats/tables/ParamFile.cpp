#include "formats/tables/ParamFile.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <cmath>

namespace {

// The fields behind the keyword, a letter each:
//   N name   M name, repeated as first text   t text   c first character   i number   s service   b yes or no
//   r real   f real written in full   q quotient   m/d/y date: d (two or four digits for the year), D (one digit too)
//   a rule   x address range   p port
struct KindRow {
    ParamKind kind;
    std::string_view keyword, fields;
    int firstText = 0, texts = -1; // what makes two records equal besides kind and name; -1: all values
};
constexpr KindRow kKinds[] = {
    {ParamKind::FileName, "FILENAME", "Nt"},
    {ParamKind::String, "STRING", "Nt"},
    {ParamKind::Long, "LONG", "Ni"},
    {ParamKind::Integer, "INTEGER", "Ni"},
    {ParamKind::Split, "SPLIT", "NDr"},
    {ParamKind::BaseCode, "BASECODE", "Nq"},
    {ParamKind::Boolean, "BOOLEAN", "Nb"},
    {ParamKind::Date, "DATE", "Nd"},
    {ParamKind::Limit, "LIMIT", "Ntr"},
    {ParamKind::LimitHit, "LIMIT_HIT", "Ntrt"},
    {ParamKind::Accounting, "ACCOUNTING", "Nt"},
    {ParamKind::ACode, "ACODE", "Nttii"},
    {ParamKind::MenuURL, "MenuURL", "Mtitttt", 0, 2},
    {ParamKind::SpecCalendar, "SpecCalendar", "Mtttt", 0, 1},
    {ParamKind::SpecTimezone, "SpecTimezone", "Mtii", 0, 1},
    {ParamKind::SpecExchange, "SpecExchange", "Mtttt", 0, 1},
    {ParamKind::SpecClass, "SpecClass", "Mttttttffti", 0, 1},
    {ParamKind::SpecInstrument, "SpecInstrument", "Mttttttffti", 0, 1},
    {ParamKind::ChangeDelimiter, "ChangeDelimiter", "c"},
    {ParamKind::ChangeComment, "ChangeComment", "c"},
    {ParamKind::Service, "SERVICE", "s"},
    {ParamKind::Route, "ROUTE", "axxp"},
    {ParamKind::AuthRec, "AUTHREC", "tttt", 1, 1},
    {ParamKind::AuthDel, "AUTHDEL", "tt", 1, 1},
    {ParamKind::ExgCode, "EXGCODE", "tccc"},
    {ParamKind::RtDelCode, "RTDELCODE", "tciii"},
    {ParamKind::DevBit, "DEVBIT", "ttti"},
    {ParamKind::CaaGroup, "CAAGROUP", "tttiii"},
    {ParamKind::CaaMember, "CAAMEMBER", "tttt"},
};

const KindRow* FindKind(ParamKind kind) {
    for (const KindRow& row : kKinds)
        if (row.kind == kind) return &row;
    return nullptr;
}

// The position stands on the delimiter that opens the field and moves to the one that closes it.
int NextField(std::string_view line, size_t& position, char delimiter, std::string& out) {
    position = line.find_first_not_of(" \t", position);
    if (position == line.npos || line[position] != delimiter) return kParamBadStart;
    const size_t end = line.find(delimiter, position + 1);
    if (end == line.npos) return kParamOpenField;
    out = line.substr(position + 1, end - position - 1);
    position = end;
    return kParamOk;
}

int ReadDate(const std::string& text, bool oneDigit, ParamRecord& out) {
    const size_t first = text.find('/');
    if (first == text.npos) return -1;
    const size_t second = text.find('/', first + 1);
    if (second == text.npos) return -2;
    const std::string year = text.substr(second + 1);
    if (year.size() != 4 && year.size() != 2 && !(oneDigit && year.size() == 1)) return -3;
    const int n = ParseInt(year);
    out.month = ParseInt(text.substr(0, first)) % 13;
    out.day = ParseInt(text.substr(first + 1)) % 32;
    out.year = n < 70 ? 2000 + n : n > 70 && n < 100 ? 1900 + n : n;
    return kParamOk;
}

std::string DateText(const ParamRecord& record) { return Format("%d/%d/%d", record.month, record.day, record.year); }

std::string WriteLine(const KindRow& row, const ParamRecord& record, char delimiter) {
    std::string line = delimiter + std::string(row.keyword) + delimiter;
    size_t text = row.fields[0] == 'M' ? 1 : 0, number = 0, real = 0;
    for (char field : row.fields) {
        switch (field) {
        case 'N':
        case 'M': line += record.name; break;
        case 't': line += record.Text(text++); break;
        case 'i': line += Format("%d", record.numbers[number++]); break;
        case 'b': line += record.numbers[number++] ? "TRUE" : "FALSE"; break;
        case 'r':
        case 'q': line += Format("%g", record.reals[real++]); break;
        case 'f': line += Format("%f", record.reals[real++]); break;
        default: line += DateText(record);
        }
        line += delimiter;
    }
    return line + '\n';
}

} // namespace

const std::string& ParamRecord::Text(size_t index) const {
    static const std::string none;
    return index < texts.size() ? texts[index] : none;
}

uint32_t ParseDottedAddress(std::string_view text) {
    const auto parts = Split(text, '.');
    if (parts.size() != 4) return 0;
    uint32_t address = 0;
    for (size_t i = 0; i < 4; ++i) {
        if (!IsNumber(Trim(parts[i]))) return 0;
        address |= uint32_t(uint8_t(ParseInt(parts[i]))) << (8 * i);
    }
    return address;
}

bool SameRecord(const ParamRecord& a, const ParamRecord& b) {
    const KindRow* row = FindKind(a.kind);
    if (!row || a.kind != b.kind || a.name != b.name) return false;
    if (row->texts >= 0) {
        for (int i = row->firstText; i < row->firstText + row->texts; ++i)
            if (a.Text(size_t(i)) != b.Text(size_t(i))) return false;
        return true;
    }
    const double slack = a.kind == ParamKind::Limit || a.kind == ParamKind::LimitHit ? 1e-6 : 0;
    return a.texts == b.texts && a.numbers == b.numbers && a.month == b.month && a.day == b.day && a.year == b.year && a.ranges == b.ranges
           && std::fabs(a.reals[0] - b.reals[0]) <= slack;
}

int ParamFile::Open(const std::string& path, bool create) {
    if (IsOpen() && CompareNoCase(path, m_path) != 0) return kParamWrongFile;
    if (create && !FileExists(path) && !WriteWholeFile(path, "")) return kParamEnd;
    m_path = path;
    if (Rewind()) return kParamOk;
    Close();
    return kParamEnd;
}

bool ParamFile::Rewind() {
    m_position = 0;
    m_delimiter = '|';
    m_comment = '#';
    return ReadWholeFile(m_path, m_text);
}

void ParamFile::Close() {
    m_path.clear();
    m_text.clear();
    m_position = 0;
}

void ParamFile::OpenText(std::string text) {
    Close();
    m_delimiter = '|';
    m_comment = '#';
    m_text = std::move(text);
}

int ParamFile::OpenAndRead(const std::string& path, ParamKind kind, ParamRecord& out, bool create) {
    const int result = Open(path, create);
    return result ? result : ReadNext(kind, out);
}

// A line with its end.
bool ParamFile::NextLine(std::string_view& line) {
    if (m_position >= m_text.size()) return false;
    const size_t end = m_text.find('\n', m_position);
    line = std::string_view(m_text).substr(m_position, end == m_text.npos ? end : end + 1 - m_position);
    m_position += line.size();
    return true;
}

int ParamFile::ReadNext(ParamKind kind, ParamRecord& out) {
    if (!IsOpen() && m_text.empty()) return kParamWrongFile;
    out = {};
    std::string_view line;
    while (NextLine(line)) {
        const size_t start = line.find_first_not_of(" \t\r\n\v\f");
        if (start == line.npos || line[start] == m_comment) continue;
        const int result = ReadLine(line.substr(0, line.find('\n')), kind, out);
        if (result <= 0) return result;
    }
    return kParamEnd;
}

// 1 when the line is none for the caller.
int ParamFile::ReadLine(std::string_view line, ParamKind wanted, ParamRecord& out) {
    size_t position = 0;
    std::string text;
    if (const int result = NextField(line, position, m_delimiter, text)) return result;
    const KindRow* row = nullptr;
    for (const KindRow& each : kKinds)
        if (each.kind <= m_lastKind && CompareNoCase(each.keyword, text) == 0) row = &each;
    if (!row) return kParamBadKind;

    if (row->kind == ParamKind::ChangeDelimiter || row->kind == ParamKind::ChangeComment) {
        if (!NextField(line, position, m_delimiter, text) && !text.empty())
            (row->kind == ParamKind::ChangeDelimiter ? m_delimiter : m_comment) = text[0];
        return 1;
    }
    if (wanted != ParamKind::Any && wanted != row->kind) return 1;

    out.kind = row->kind;
    size_t number = 0, real = 0, range = 0;
    for (char field : row->fields) {
        if (const int result = NextField(line, position, m_delimiter, text)) return result;
        switch (field) {
        case 'N': out.name = row->kind == ParamKind::Split ? text.substr(0, text.find(' ')) : text; break;
        case 'M': out.name = text; [[fallthrough]];
        case 't': out.texts.push_back(text); break;
        case 'c': out.numbers[number++] = text.empty() ? 0 : text[0]; break;
        case 'i': out.numbers[number++] = ParseInt(text); break;
        case 's': out.numbers[number++] = text == "*" ? m_anyService : ParseInt(text); break;
        case 'b':
            out.numbers[number++] = CompareNoCase(text, "TRUE") == 0 || (CompareNoCase(text, "FALSE") != 0 && ParseInt(text) != 0);
            break;
        case 'r': out.reals[real++] = row->kind == ParamKind::Split ? float(ParseDouble(text)) : ParseDouble(text); break;
        case 'f': out.reals[real++] = ParseDouble(text); break;
        case 'q': {
            const size_t slash = text.find('/');
            const double divisor = slash == text.npos ? 1 : ParseDouble(text.substr(slash + 1));
            out.reals[real++] = divisor ? ParseDouble(text.substr(0, slash)) / divisor : 0;
            break;
        }
        case 'd':
        case 'D':
            if (const int result = ReadDate(text, field == 'D', out)) return result;
            break;
        case 'a':
            out.numbers[number++] = CompareNoCase(text, "PREFER") == 0                                        ? 0
                                    : CompareNoCase(text, "PERMIT") == 0 || CompareNoCase(text, "ALLOW") == 0 ? 1
                                                                                                              : 2;
            break;
        case 'x': {
            std::string second;
            if (const int result = NextField(line, position, m_delimiter, second)) return result;
            if (CompareNoCase(text, "HOST") == 0)
                out.ranges[range] = {ParseDottedAddress(second), 0xFFFFFFFF};
            else if (CompareNoCase(text, "ANY") != 0)
                out.ranges[range] = {ParseDottedAddress(text), ~ParseDottedAddress(second)};
            ++range;
            break;
        }
        case 'p': out.numbers[number++] = text == "*" || CompareNoCase(text, "ANY") == 0 ? -1 : int16_t(ParseInt(text)); break;
        }
    }
    return kParamOk;
}

int ParamFile::FindByName(const std::string& path, ParamKind kind, const std::string& name, ParamRecord& out, bool create) {
    if (IsOpen()) return kParamWrongFile;
    int result = OpenAndRead(path, kind, out, create);
    if (result) return result;
    while (!result && out.name != name) result = ReadNext(kind, out);
    return result ? kParamEnd : kParamOk;
}

int ParamFile::FindByNameInOpenFile(ParamKind kind, const std::string& name, ParamRecord& out) {
    if (!IsOpen()) return kParamWrongFile;
    const std::string path = m_path;
    Close();
    return FindByName(path, kind, name, out);
}

int ParamFile::AppendRecord(const std::string& path, const ParamRecord& record, bool create) {
    const KindRow* row = FindKind(record.kind);
    if (!row || row->kind >= ParamKind::ChangeDelimiter) return kParamBadKind;
    if (const int result = Open(path, create)) return result;
    // The new line needs the delimiter that holds at the end of the file.
    ParamRecord passed;
    while (m_position < m_text.size()) ReadNextAny(passed);
    std::string line = WriteLine(*row, record, m_delimiter);
    // A value that holds a delimiter or a line feed would come back as another record.
    if (size_t(std::count(line.begin(), line.end(), m_delimiter)) != row->fields.size() + 2 || line.find('\n') + 1 != line.size())
        return kParamOpenField;
    if (!m_text.empty() && m_text.back() != '\n') line = '\n' + line;
    if (!WriteWholeFile(m_path, m_text + line)) return kParamNotWritten;
    Rewind();
    return kParamOk;
}

int ParamFile::DeleteRecord(const ParamRecord& record) {
    if (!IsOpen()) return kParamEnd;
    if (!FindKind(record.kind)) return kParamBadKind;
    Rewind();
    std::string kept;
    std::string_view line;
    while (NextLine(line)) {
        ParamRecord read;
        const size_t start = line.find_first_not_of(" \t\r\n\v\f");
        const bool empty = start == line.npos || line[start] == m_comment;
        const int result = empty ? 1 : ReadLine(line.substr(0, line.find('\n')), ParamKind::Any, read);
        if (result < 0) return kParamOpenField;
        if (result > 0 || !SameRecord(read, record)) kept += line;
    }
    if (kept != m_text && !WriteWholeFile(m_path, kept)) return kParamNotWritten;
    Rewind();
    return kParamOk;
}
