#include "client/web/HotlistXmlParser.h"

#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/Xml.h"

#include <charconv>
#include <cstdio>

namespace leaders {
namespace {

using Token = CXmlReader::Token;

// Keeps the first fault; after it every step does nothing.
class StrictReader {
public:
    StrictReader(std::string_view reply, const char* root) : m_reader(reply), m_root(root) {
        Check(m_reader.Next() == Token::StartDocument, "document start not found");
        Start(root);
    }

    void Check(bool holds, const char* fault) {
        if (!holds && m_fault.empty()) m_fault = fault;
    }
    void Start(const char* name) { Check(NextIs(Token::StartElement, name), "start element not found"); }
    void End(const char* name) { Check(NextIs(Token::EndElement, name), "end element not found"); }

    // Whether another child of that name begins; if not, the root must end here.
    bool NextChild(const char* name) {
        if (NextIs(Token::StartElement, name)) return true;
        Check(m_token == Token::EndElement && m_reader.Name() == m_root, "end element not found");
        return false;
    }
    std::string TextOf(const char* name) {
        Start(name);
        std::string text;
        while ((m_token = m_reader.Next()) == Token::Characters) text += m_reader.Text();
        Check(!text.empty(), "empty element characters");
        Check(m_token == Token::EndElement, "end element not found");
        return text;
    }
    std::string Attribute(const char* name) {
        const auto text = m_reader.Attribute(name);
        Check(text.has_value(), "attribute not found");
        return text.value_or("");
    }
    int32_t Integer(const std::string& text, const char* fault = "invalid attribute value") {
        int32_t value = 0;
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
        Check(error == std::errc() && end == text.data() + text.size(), fault);
        return value;
    }
    std::string Finish() {
        Check(m_reader.Next() == Token::EndDocument, "document end not found");
        return m_fault;
    }

private:
    bool NextIs(Token token, const char* name) {
        return m_fault.empty() && (m_token = m_reader.Next()) == token && m_reader.Name() == name;
    }

    CXmlReader m_reader;
    const char* m_root;
    Token m_token = Token::Invalid;
    std::string m_fault;
};

std::optional<int64_t> ReadTime(const std::string& text) {
    std::tm t{};
    int fraction;
    if (std::sscanf(text.c_str(), "%4d-%2d-%2d %2d:%2d:%2d.%3d", &t.tm_year, &t.tm_mon, &t.tm_mday, &t.tm_hour, &t.tm_min, &t.tm_sec,
                    &fraction)
        != 7)
        return std::nullopt;
    t.tm_year -= 1900;
    t.tm_mon -= 1;
    // A date that doesn't exist comes back as another one.
    const int64_t time = MakeUtc(t);
    return UtcTime(time, t) && text.starts_with(FormatTime("%Y-%m-%d %H:%M:%S", t)) ? std::optional(time) : std::nullopt;
}

} // namespace

std::string parseXmlResponse(std::string_view reply, DatasetsMap& out) {
    StrictReader in(reply, "datasets");
    while (in.NextChild("dataset")) {
        const int32_t datasetid = in.Integer(in.Attribute("id"));
        E_ASSERT(out.find(datasetid) == out.end());
        out[datasetid] = in.TextOf("name");
        in.End("dataset");
    }
    return in.Finish();
}

std::string parseXmlResponse(std::string_view reply, HotlistsMap& hotlists) {
    StrictReader in(reply, "hotlists");
    const std::string dataset = in.Attribute("datasetid");
    hotlists.datasetId = dataset == "all" ? kAllDatasets : in.Integer(dataset, "invalid datasetid attribute value");
    auto& out = hotlists.lists;
    while (in.NextChild("hotlist")) {
        const int32_t hotlistid = in.Integer(in.Attribute("id"));
        E_ASSERT(out.find(hotlistid) == out.end());
        out[hotlistid] = {in.TextOf("name"), in.TextOf("column1"), in.TextOf("column2")};
        in.End("hotlist");
    }
    return in.Finish();
}

std::string parseXmlResponse(std::string_view reply, SymbolsVec& out) {
    StrictReader in(reply, "hotlist");
    out.name = in.Attribute("name");
    out.shortName = out.name.substr(out.name.find(':') + 1);
    for (const char* id : {"id", "datasetid"}) in.Integer(in.Attribute(id));
    out.time = ReadTime(in.Attribute("time"));
    while (in.NextChild("item")) {
        std::string symbol = in.TextOf("symbol");
        const std::string value = Trim(in.TextOf("value"));
        in.Check(IsNumber(value), "invalid symbol value");
        in.End("item");
        out.items.push_back({std::move(symbol), ParseDouble(value)});
    }
    return in.Finish();
}

std::optional<std::vector<std::string>> parseErrorReply(std::string_view reply) {
    const size_t begin = reply.find("<errors>");
    if (begin == reply.npos) return std::nullopt;
    std::vector<std::string> errors;
    CXmlReader in(reply.substr(begin));
    in.NextChild();
    while (in.NextChild()) {
        if (in.Name() == "error")
            errors.push_back(in.ElementText());
        else
            in.SkipElement();
    }
    return errors;
}

} // namespace leaders
