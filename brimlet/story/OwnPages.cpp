#include "brimlet/story/OwnPages.h"

#include "platform/core/include/Text.h"
#include "platform/core/include/Xml.h"

constexpr std::string_view kScheme = "link:";

std::string NumberedLink(size_t number, const std::string& text) {
    return Format("<a href='%s%d' style='text-decoration:none'>%s</a>", kScheme, number, XmlEscaped(text));
}

std::optional<size_t> NumberOfLink(const std::string& address) {
    if (!address.starts_with(kScheme)) return {};
    return size_t(ParseInt(address.substr(kScheme.size())));
}

std::string HtmlColor(SystemColor which) {
    const COLORREF color = GetSysColor(which);
    return Format("#%02x%02x%02x", GetRValue(color), GetGValue(color), GetBValue(color));
}
