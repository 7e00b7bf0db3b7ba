#include "client/web/XmlNode.h"

#include "platform/core/include/Text.h"

#include <algorithm>

namespace {

constexpr int kDeepest = 200;
constexpr std::string_view kWhiteSpace = " \t\r\n";
constexpr size_t kNowhere = std::string_view::npos;

struct Entity {
    char character;
    std::string_view reference;
};
constexpr Entity kEntities[] = {{'&', "&amp;"}, {'"', "&quot;"}, {'\'', "&apos;"}, {'<', "&lt;"}, {'>', "&gt;"}};

class Parser {
public:
    Parser(std::string_view text, XmlParseOptions& options) : m_text(text), m_options(options) {}

    bool ReadRoot(XmlNode& root) {
        for (XmlNode dropped; (m_at = Find("<")) != kNowhere && !Sees("</");)
            if (!ReadMarkup(dropped)) return ReadElement(root, 1);
        return false;
    }

private:
    bool AtEnd() const { return m_at >= m_text.size(); }
    bool Sees(std::string_view start) const { return !AtEnd() && CompareNoCase(m_text.substr(m_at, start.size()), start) == 0; }
    bool Takes(std::string_view start) {
        if (!Sees(start)) return false;
        m_at += start.size();
        return true;
    }
    void SkipWhiteSpace() { m_at = std::min(m_text.find_first_not_of(kWhiteSpace, m_at), m_text.size()); }
    bool IsEscape(char c) const { return m_options.escape && c == m_options.escape; }

    size_t Find(std::string_view anyOf) const {
        for (size_t at = m_at; at < m_text.size(); at += IsEscape(m_text[at]) ? 2 : 1)
            if (anyOf.find(m_text[at]) != kNowhere) return at;
        return kNowhere;
    }
    std::string_view TakeUntil(size_t end) {
        const std::string_view taken = m_text.substr(m_at, end - m_at);
        m_at += taken.size();
        return taken;
    }
    std::string TakeValue(size_t end);
    std::string TakeRaw(std::string_view closing);

    bool Fail(XmlParseOptions::Error error, std::string text);
    bool ReadMarkup(XmlNode& parent);
    bool ReadElement(XmlNode& node, int depth);
    bool ReadAttributes(XmlNode& node);
    bool ReadContent(XmlNode& node, int depth);

    const std::string_view m_text;
    XmlParseOptions& m_options;
    size_t m_at = 0;
};

std::string Parser::TakeValue(size_t end) {
    const std::string_view written = TakeUntil(end);
    std::string value;
    for (size_t i = 0; i < written.size(); ++i)
        if (!IsEscape(written[i]) || ++i < written.size()) value += written[i];
    if (m_options.trimValues) value = Trim(value);
    return m_options.decodeEntities ? XmlEntities::decode(value) : value;
}

std::string Parser::TakeRaw(std::string_view closing) {
    std::string raw(TakeUntil(m_text.find(closing, m_at)));
    Takes(closing);
    return raw;
}

bool Parser::Fail(XmlParseOptions::Error error, std::string text) {
    if (m_options.error != XmlParseOptions::None) return false;
    m_options.error = error;
    m_options.errorPosition = m_at;
    m_options.errorText = std::move(text);
    return false;
}

// Whether an instruction, a comment or a section stood here.
bool Parser::ReadMarkup(XmlNode& parent) {
    if (Takes("<?"))
        TakeRaw("?>");
    else if (Takes("<!--"))
        parent.children.push_back({XmlNode::Kind::Comment, "#COMMENT", TakeRaw("-->")});
    else if (Takes("<![CDATA["))
        parent.children.push_back({XmlNode::Kind::CharacterData, "#CDATA", TakeRaw("]]>")});
    else
        return false;
    return true;
}

bool Parser::ReadElement(XmlNode& node, int depth) {
    if (depth > kDeepest) return Fail(XmlParseOptions::TooDeep, "Elements are nested too deeply.");
    Takes("<");
    node.name = TakeUntil(Find(" />\t\r\n"));
    if (!ReadAttributes(node)) return false;
    if (Takes("/>")) return true;
    if (!Takes(">")) return Fail(XmlParseOptions::NotClosed, "Element must be closed.");
    if (Find("<") == kNowhere) return Fail(XmlParseOptions::NoEndTag, Format("%s must be closed with </%s>", node.name, node.name));
    return ReadContent(node, depth);
}

bool Parser::ReadAttributes(XmlNode& node) {
    for (SkipWhiteSpace(); !AtEnd() && !Sees(">") && !Sees("/"); SkipWhiteSpace()) {
        const size_t end = Find(" =");
        if (end == kNowhere) return Fail(XmlParseOptions::BadAttribute, Format("<%s> attribute has error ", node.name));
        XmlAttribute& attribute = node.attributes.emplace_back(XmlAttribute{std::string(TakeUntil(end)), ""});
        SkipWhiteSpace();
        if (!Takes("=")) continue;
        SkipWhiteSpace();
        const char* quote = Takes("\"") ? "\"" : Takes("'") ? "'" : nullptr;
        attribute.value = TakeValue(Find(quote ? quote : " >"));
        if (quote) Takes(quote);
    }
    return true;
}

bool Parser::ReadContent(XmlNode& node, int depth) {
    const auto unclosed = [&] { return Fail(XmlParseOptions::NoEndTag, Format("it must be closed with </%s>", node.name)); };
    for (;;) {
        const size_t tag = Find("<");
        if (tag == kNowhere) return unclosed();
        if (node.value.empty()) node.value = TakeValue(tag);
        m_at = tag;
        if (ReadMarkup(node)) continue;
        if (!Takes("</")) {
            if (!ReadElement(node.children.emplace_back(), depth + 1)) return false;
            if (node.children.back().name.empty()) node.children.pop_back();
            continue;
        }
        if (Find(">") == kNowhere) return unclosed();
        const std::string closed = Trim(TakeUntil(Find(">")));
        Takes(">");
        if (closed == node.name) return true;
        if (!m_options.forceParse)
            return Fail(XmlParseOptions::WrongEndTag, Format("'<%s> ... </%s>' is not wel-formed.", node.name, closed));
    }
}

} // namespace

std::string XmlEntities::decode(std::string_view text) {
    std::string plain;
    while (!text.empty()) {
        const auto entity = std::ranges::find_if(kEntities, [&](const Entity& each) { return text.starts_with(each.reference); });
        const bool found = entity != std::end(kEntities);
        plain += found ? entity->character : text[0];
        text.remove_prefix(found ? entity->reference.size() : 1);
    }
    return plain;
}

std::string XmlEntities::encode(std::string_view text) {
    std::string written;
    for (const char& c : text) {
        const auto entity = std::ranges::find(kEntities, c, &Entity::character);
        written += entity != std::end(kEntities) ? entity->reference : std::string_view(&c, 1);
    }
    return written;
}

bool XmlNode::load(std::string_view text, XmlParseOptions& options) {
    *this = {};
    return Parser(text, options).ReadRoot(*this);
}

std::string XmlNode::text() const {
    if (kind != Kind::Element) return kind == Kind::CharacterData ? value : "";
    std::string all;
    for (const XmlNode& child : children) all += child.text();
    return all + XmlEntities::encode(value);
}

const std::string* XmlNode::attributeValue(std::string_view wanted) const {
    const auto found = std::ranges::find(attributes, wanted, &XmlAttribute::name);
    return found != attributes.end() ? &found->value : nullptr;
}

const XmlNode* XmlNode::find(std::string_view wanted) const {
    for (const XmlNode& child : children) {
        if (child.name == wanted) return &child;
        if (const XmlNode* below = child.find(wanted)) return below;
    }
    return nullptr;
}
