// For code that uses the toolkit itself: texts and rectangles between the suite's form and the toolkit's.
#pragma once
#include "platform/core/include/Geometry.h"
#include "platform/core/include/Text.h"

#include <QRect>
#include <QString>

inline QString ToQt(std::string_view text) { return QString::fromStdU16String(To16(text)); }
inline std::string FromQt(const QString& text) {
    return From16(std::u16string_view(reinterpret_cast<const char16_t*>(text.utf16()), size_t(text.size())));
}

inline QRect ToQt(const CRect& r) { return {r.left, r.top, r.Width(), r.Height()}; }
inline CRect FromQt(const QRect& r) { return {CPoint{r.x(), r.y()}, CSize{r.width(), r.height()}}; }
