#include "platform/core/include/Xml.h"

#include "platform/qt.h"

#include <QXmlStreamReader>

struct CXmlReader::Impl {
    QXmlStreamReader reader;
};

CXmlReader::CXmlReader(std::string_view document) : m_impl(std::make_unique<Impl>()) {
    m_impl->reader.addData(QByteArray(document.data(), int(document.size())));
}
CXmlReader::~CXmlReader() = default;

CXmlReader::Token CXmlReader::Next() {
    switch (m_impl->reader.readNext()) {
    case QXmlStreamReader::NoToken:
    case QXmlStreamReader::Invalid: return Token::Invalid;
    case QXmlStreamReader::StartDocument: return Token::StartDocument;
    case QXmlStreamReader::EndDocument: return Token::EndDocument;
    case QXmlStreamReader::StartElement: return Token::StartElement;
    case QXmlStreamReader::EndElement: return Token::EndElement;
    case QXmlStreamReader::Characters: return Token::Characters;
    default: return Token::Other;
    }
}

std::string CXmlReader::Name() const { return FromQt(m_impl->reader.name().toString()); }
std::string CXmlReader::Text() const { return FromQt(m_impl->reader.text().toString()); }

std::optional<std::string> CXmlReader::Attribute(std::string_view name) const {
    const QXmlStreamAttributes attributes = m_impl->reader.attributes();
    if (!attributes.hasAttribute(ToQt(name))) return std::nullopt;
    return FromQt(attributes.value(ToQt(name)).toString());
}

bool CXmlReader::NextChild() { return m_impl->reader.readNextStartElement(); }
std::string CXmlReader::ElementText() { return FromQt(m_impl->reader.readElementText(QXmlStreamReader::IncludeChildElements)); }
void CXmlReader::SkipElement() { m_impl->reader.skipCurrentElement(); }
bool CXmlReader::HasFailed() const { return m_impl->reader.hasError(); }

std::string XmlEscaped(std::string_view text) { return FromQt(ToQt(text).toHtmlEscaped()); }
