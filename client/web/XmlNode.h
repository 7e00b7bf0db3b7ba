// A forgiving XML parser for 8-bit text: values need no quotes, attributes no values, names may hold anything. A node owns its children.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace XmlEntities { // the five standard ones
std::string decode(std::string_view text);
std::string encode(std::string_view text);
} // namespace XmlEntities

struct XmlParseOptions {
    bool trimValues = false;
    bool decodeEntities = true;
    char escape = '\\';      // makes the next character plain text; 0 for none
    bool forceParse = false; // goes on behind an end tag of another name

    enum Error { None, NotClosed, NoEndTag, WrongEndTag, BadAttribute, TooDeep };
    Error error = None; // the first one since these options were made
    size_t errorPosition = 0;
    std::string errorText;
};

struct XmlAttribute {
    std::string name, value;
};

struct XmlNode {
    enum class Kind { Element, Comment, CharacterData };

    Kind kind = Kind::Element;
    std::string name;
    std::string value; // the first text that stands directly in it
    std::vector<XmlAttribute> attributes;
    std::vector<XmlNode> children;

    // Reads the first element of the text; what stands before it is dropped.
    [[nodiscard]] bool load(std::string_view text, XmlParseOptions& options);

    std::string text() const; // of the children and then its own, with the references written back
    const std::string* attributeValue(std::string_view wanted) const;
    const XmlNode* find(std::string_view wanted) const; // the first below this one, in document order
};
