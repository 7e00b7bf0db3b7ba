// Reads a well-formed XML document token by token. Names and texts come as program text, with their references resolved.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>

class CXmlReader {
public:
    enum class Token { Invalid, StartDocument, EndDocument, StartElement, EndElement, Characters, Other }; // the last: comments and such

    explicit CXmlReader(std::string_view document);
    ~CXmlReader();

    Token Next(); // Invalid from the first fault on, and behind the document's end
    std::string Name() const;
    std::string Text() const;
    std::optional<std::string> Attribute(std::string_view name) const;

    // For readers that pass over white space and what they don't know. Each child must be used up by one of the three calls.
    bool NextChild();          // false at the end of the present element
    std::string ElementText(); // of the element that has just begun, with that of its children
    void SkipElement();
    bool HasFailed() const;

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};

std::string XmlEscaped(std::string_view text); // for an element's text or an attribute in double quotes; serves HTML as well
