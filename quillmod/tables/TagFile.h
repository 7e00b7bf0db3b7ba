// The small mark-up of several table files: hands tags, attributes and texts to the parser that derives from it. Nothing is decoded.
#pragma once
#include "platform/core/include/Text.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

// Line ends would become part of names and values, so the tables are walked as one line.
enum class TagLines {
    All,
    Plain,  // without those that open with "<?" or "<!"
    Trimmed // as Plain, without blanks at both ends and without lines that begin with "#"
};
std::string JoinTagLines(std::string_view file, TagLines lines);

using TagAttributes = std::vector<std::string_view>; // name, value, name, value; "" for an attribute without one

// `Parser` has OnStartTag(name, attributes, go) and OnEndTag(name, go), and may hide the defaults below. Clearing `go` ends the walk with
// success. The text has to outlive the walk.
template <class Parser> class CXHtmlParserT {
public:
    explicit CXHtmlParserT(std::string_view text) : m_text(text) {}

    bool Parse() {
        m_position = 0;
        bool go = true;
        Self().OnBeginParse();
        while (SkipBlanks()) {
            if (m_text[m_position] != '<') {
                const size_t end = m_text.find('<', m_position);
                if (end == m_text.npos) return false;
                Self().OnText(m_text.substr(m_position, end - m_position), go);
                m_position = end;
            } else {
                Tag tag;
                ++m_position;
                if (!ReadTag(tag)) return false;
                Report(tag, go);
                ++m_position;
                if (go && !tag.end && tag.content && !SkipContent(tag, go)) return false;
            }
            if (!go) return true;
        }
        return true;
    }

protected:
    Parser& Self() { return static_cast<Parser&>(*this); }
    int GetLine() const { return 1 + int(std::ranges::count(m_text.substr(0, m_position), '\n')); }
    void OnBeginParse() {}
    void OnText(std::string_view, bool&) {}
    void OnScript(std::string_view, bool&) {}
    void OnStyle(std::string_view, bool&) {}

    static bool Is(std::string_view name, std::string_view other) { return CompareNoCase(name, other) == 0; }
    // Null when the tag has no such attribute.
    static const std::string_view* FindAttribute(const TagAttributes& attributes, std::string_view name) {
        for (size_t i = 0; i + 1 < attributes.size(); i += 2)
            if (Is(attributes[i], name)) return &attributes[i + 1];
        return nullptr;
    }

private:
    struct Tag {
        std::string_view name;
        TagAttributes attributes;
        bool end = false;
        bool content = false; // of a script or style: taken whole
    };

    bool SkipBlanks() {
        while (m_position < m_text.size() && m_text[m_position] == ' ') ++m_position;
        return m_position < m_text.size();
    }
    std::string_view ReadUntil(std::string_view ends) {
        const size_t start = m_position;
        m_position = std::min(m_text.find_first_of(ends, start), m_text.size());
        return m_text.substr(start, m_position - start);
    }
    void Report(const Tag& tag, bool& go) {
        if (tag.end)
            Self().OnEndTag(tag.name, go);
        else
            Self().OnStartTag(tag.name, tag.attributes, go);
    }

    // To the ">" of the next "-->". With a third dash it is none, as these files have always been read.
    bool SkipComment() {
        for (size_t seen = 0; m_position < m_text.size(); ++m_position) {
            seen = m_text[m_position] == "-->"[seen] ? seen + 1 : 0;
            if (seen == 3) return true;
        }
        return false;
    }

    // From behind the "<" to the ">" of the tag.
    bool ReadTag(Tag& tag) {
        if (m_position < m_text.size() && m_text[m_position] == '/') {
            tag.end = true;
            ++m_position;
        }
        if (!SkipBlanks()) return false;
        tag.name = ReadUntil(" >");
        if (tag.name.empty() || m_position == m_text.size()) return false;
        if (tag.name == "!--" && !tag.end) return SkipComment();
        tag.content = Is(tag.name, "script") || Is(tag.name, "style");
        while (SkipBlanks()) {
            if (m_text[m_position] == '>') return true;
            if (m_text[m_position] == '/') return ++m_position < m_text.size();
            tag.attributes.push_back(ReadUntil(" =>"));
            tag.attributes.emplace_back();
            if (!SkipBlanks()) return false;
            if (m_text[m_position] != '=') continue;
            ++m_position;
            if (!SkipBlanks()) return false;
            const char mark = m_text[m_position];
            if (mark == '"' || mark == '\'') {
                ++m_position;
                tag.attributes.back() = ReadUntil({&mark, 1});
                if (m_position == m_text.size()) return false;
                ++m_position;
            } else {
                tag.attributes.back() = ReadUntil(" >");
            }
        }
        return false;
    }

    bool SkipContent(const Tag& opened, bool& go) {
        const size_t start = m_position;
        while ((m_position = m_text.find('<', m_position)) != m_text.npos) {
            const size_t end = m_position++;
            Tag tag;
            if (!ReadTag(tag)) {
                if (m_position >= m_text.size()) return false;
                continue;
            }
            if (!tag.end || !Is(tag.name, opened.name)) continue;
            ++m_position;
            if (Is(tag.name, "script"))
                Self().OnScript(m_text.substr(start, end - start), go);
            else
                Self().OnStyle(m_text.substr(start, end - start), go);
            if (go) Report(tag, go);
            return true;
        }
        return false;
    }

    std::string_view m_text;
    size_t m_position = 0;
};

// For tables that keep their values between tags, like <Minutes>60</Minutes>. `Parser` has OnValue(element, text), OnElement(name) and
// OnElementEnd(name).
template <class Parser> class ValueParser : public CXHtmlParserT<Parser> {
public:
    using CXHtmlParserT<Parser>::CXHtmlParserT;

    void OnStartTag(std::string_view name, const TagAttributes&, bool&) {
        if (name == "!--") return;
        m_element = name;
        this->Self().OnElement(name);
    }
    void OnText(std::string_view text, bool&) {
        if (!m_element.empty()) this->Self().OnValue(m_element, text);
    }
    void OnEndTag(std::string_view name, bool&) {
        m_element = {};
        this->Self().OnElementEnd(name);
    }

private:
    std::string_view m_element; // whose text comes next
};
