// For code that uses the toolkit itself: text between the suite's 8-bit form and the toolkit's.
#pragma once
#include "platform/core/include/Text.h"

#include <QString>

inline QString ToQt(std::string_view text) { return QString::fromStdU16String(To16(text)); }
inline std::string FromQt(const QString& text) {
    return From16(std::u16string_view(reinterpret_cast<const char16_t*>(text.utf16()), size_t(text.size())));
}
