#include "quillmod/tables/MarketTables.h"

#include "formats/tables/ParamFile.h"
#include "platform/core/include/File.h"
#include "quillmod/base/TextSplit.h"
#include "quillmod/tables/ExplodeFile.h"
#include "quillmod/tables/TagFile.h"

#include <algorithm>
#include <span>
#include <utility>

namespace {

struct NestedElement {
    std::string_view name;
    unsigned bit, parents; // `parents`: the bits of the elements around it
};

// For a table whose elements stand only in their places, in a file that may hold other tables too. A misplaced one ends the walk, and what
// came before it counts. `Parser` has OnNestedText(bit, text) and OnNestedEnd(bit, go).
template <class Parser> class NestedParser : public CXHtmlParserT<Parser> {
public:
    NestedParser(std::string_view text, std::span<const NestedElement> elements) : CXHtmlParserT<Parser>(text), m_elements(elements) {}

    void OnStartTag(std::string_view name, const TagAttributes&, bool& go) {
        if (name == "!--") return;
        const NestedElement* const element = Find(name);
        go = m_inside == (element ? element->parents : 0);
        if (go && element) m_inside |= element->bit;
    }
    void OnText(std::string_view text, bool&) {
        for (const NestedElement& element : m_elements)
            if (m_inside == (element.parents | element.bit)) this->Self().OnNestedText(element.bit, text);
    }
    void OnEndTag(std::string_view name, bool& go) {
        const NestedElement* const element = Find(name);
        go = m_inside == (element ? element->parents | element->bit : 0);
        if (!go || !element) return;
        this->Self().OnNestedEnd(element->bit, go);
        m_inside = element->parents;
    }

private:
    const NestedElement* Find(std::string_view name) const {
        const auto found =
            std::find_if(m_elements.begin(), m_elements.end(), [&](const auto& element) { return this->Is(name, element.name); });
        return found == m_elements.end() ? nullptr : &*found;
    }
    std::span<const NestedElement> m_elements;
    unsigned m_inside = 0;
};

class MontageVirtualExchangesParser : public NestedParser<MontageVirtualExchangesParser> {
public:
    enum { kTable = 1, kEntry = 2, kVirtual = 4, kActual = 8 };
    static constexpr NestedElement kElements[] = {{"MontageVirtualExchanges", kTable, 0},
                                                  {"MontageVirtualExchange", kEntry, kTable},
                                                  {"VirtualExchange", kVirtual, kTable | kEntry},
                                                  {"ActualExchange", kActual, kTable | kEntry}};
    explicit MontageVirtualExchangesParser(std::string_view text) : NestedParser(text, kElements) {}
    std::map<std::string, std::string, std::less<>> actualByVirtual;

    void OnNestedText(unsigned bit, std::string_view text) {
        if (bit == kVirtual) m_virtual = text;
        if (bit == kActual) m_actual = text;
    }
    void OnNestedEnd(unsigned bit, bool& go) {
        if (bit == kEntry) actualByVirtual[std::exchange(m_virtual, "")] = std::exchange(m_actual, "");
        go = bit != kTable; // what stands behind the table can't spoil it
    }

private:
    std::string m_virtual, m_actual;
};

class SuperMontageSizeParser : public NestedParser<SuperMontageSizeParser> {
public:
    enum { kTable = 1, kSource = 2 };
    static constexpr NestedElement kElements[] = {{"MontageSourcesInLots", kTable, 0}, {"Source", kSource, kTable}};
    explicit SuperMontageSizeParser(std::string_view text) : NestedParser(text, kElements) {}
    std::set<std::string, std::less<>> sources;

    void OnNestedText(unsigned bit, std::string_view text) {
        if (bit == kSource) sources.emplace(text);
    }
    void OnNestedEnd(unsigned, bool&) {}
};

class TsxBrokerParser : public ValueParser<TsxBrokerParser> {
public:
    using ValueParser::ValueParser;
    std::map<int32_t, std::string> names;

    void OnElement(std::string_view) {}
    void OnValue(std::string_view element, std::string_view value) {
        if (Is(element, "tsxbrokerid"))
            m_number = ParseInt(value);
        else if (Is(element, "tsxbrokerdesc"))
            m_name = value;
    }
    void OnElementEnd(std::string_view element) {
        if (Is(element, "tsxbrokerdesc")) names[m_number] = m_name;
    }

private:
    int32_t m_number = 0;
    std::string m_name;
};

class DelayPeriodParser : public ValueParser<DelayPeriodParser> {
public:
    DelayPeriodParser(std::string_view text, const std::function<void(std::string_view, int32_t)>& row) : ValueParser(text), m_row(row) {}

    void OnElement(std::string_view) {}
    void OnElementEnd(std::string_view) {}
    void OnValue(std::string_view element, std::string_view value) { // these two names in this case only
        if (element == "ListExchg")
            m_exchange = value;
        else if (element == "DelayPeriod")
            m_minutes = ParseInt(value);
        else
            return;
        m_row(m_exchange, m_minutes); // an exchange without a delay of its own has the one before it
    }

private:
    const std::function<void(std::string_view, int32_t)>& m_row;
    std::string m_exchange;
    int32_t m_minutes = -1;
};

template <class Parser, class Table> bool Take(Parser&& parser, Table Parser::*from, Table& to) {
    if (!parser.Parse()) return false;
    to = std::move(parser.*from);
    return true;
}

// The plain form of an imploded table, for as long as it is read.
class ExpandedTable {
public:
    explicit ExpandedTable(const std::string& source)
        : m_path(TempFile("tab")), m_good(!m_path.empty() && ExplodeFile(source, m_path, 1) == 1) {}
    ~ExpandedTable() {
        if (!m_path.empty()) DeleteFile(m_path);
    }
    ExpandedTable(const ExpandedTable&) = delete;
    ExpandedTable& operator=(const ExpandedTable&) = delete;
    bool IsGood() const { return m_good; }
    const std::string& Path() const { return m_path; }

private:
    const std::string m_path;
    const bool m_good;
};

} // namespace

bool ReadMontageExchanges(std::string_view text, std::map<std::string, std::string, std::less<>>& actualByVirtual) {
    return Take(MontageVirtualExchangesParser(text), &MontageVirtualExchangesParser::actualByVirtual, actualByVirtual);
}
bool ReadSourcesInLots(std::string_view text, std::set<std::string, std::less<>>& sources) {
    return Take(SuperMontageSizeParser(text), &SuperMontageSizeParser::sources, sources);
}
bool ReadTsxBrokerNames(std::string_view text, std::map<int32_t, std::string>& names) {
    return Take(TsxBrokerParser(text), &TsxBrokerParser::names, names);
}
bool ReadDelayPeriods(std::string_view text, const std::function<void(std::string_view, int32_t)>& row) {
    return DelayPeriodParser(text, row).Parse();
}

bool ServiceTable::Load(const std::string& path, int32_t serviceMask) {
    const ExpandedTable table(path);
    ParamFile file;
    ParamRecord record;
    if (!table.IsGood() || file.OpenAndRead(table.Path(), ParamKind::Any, record) != kParamOk || record.kind != ParamKind::String
        || record.Text().find("Kvr SERVICE Table") == std::string::npos)
        return false;
    m_title = record.Text();
    m_items.clear();
    for (int result; (result = file.ReadNext(ParamKind::ACode, record)) != kParamEnd;)
        if (result == kParamOk && (record.numbers[1] & serviceMask) && !record.Text(0).empty())
            m_items.push_back({record.numbers[0], record.numbers[1], record.Text(0), record.Text(1)});
    std::stable_sort(m_items.begin(), m_items.end(), [](const auto& a, const auto& b) { return a.number < b.number; });
    return true;
}

bool ReadRtDelCodes(const std::string& path, RtDelCodes& codes) {
    std::string text;
    if (!ReadWholeFile(path, text)) return false;
    codes.clear();
    for (const std::string& line : Split(text, '\n')) {
        std::vector<std::string> fields;
        SplitTokens(TrimRight(line), fields, "|");
        if (fields.size() == 6 && fields[0] == "RTDELCODE")
            codes[fields[1]] = {fields[2], ParseInt(fields[3]), ParseInt(fields[4]), ParseInt(fields[5])};
    }
    return true;
}

bool IndexTable::LoadTabIndexFile(const std::string& path) {
    const ExpandedTable table(path);
    if (!table.IsGood()) return false;
    ParamFile file;
    ParamRecord record;
    decltype(m_descriptions) descriptions;
    for (int result = file.OpenAndRead(table.Path(), ParamKind::String, record); result != kParamEnd;
         result = file.ReadNext(ParamKind::String, record)) {
        if (result != kParamOk || record.name != "Index") continue;
        const std::string& text = record.Text();
        const size_t comma = text.find(',');
        if (comma == text.npos)
            descriptions.emplace("", text);
        else
            descriptions.emplace(text.substr(0, comma), text.substr(comma + 1));
    }
    m_descriptions.swap(descriptions);
    return true;
}

bool IndexTable::LookupIndexDescription(std::string_view symbol, std::string& out) const {
    if (const size_t blank = symbol.find(' '); blank != symbol.npos) {
        const size_t dash = std::min(symbol.find('-'), symbol.size());
        symbol = dash > blank ? symbol.substr(blank + 1, dash - blank - 1) : std::string_view();
    }
    const auto found = m_descriptions.find(symbol);
    if (found == m_descriptions.end()) return false;
    out = found->second;
    return true;
}
