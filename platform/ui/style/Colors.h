// One set of colours for style, bars, captions and frames, mixed from the palette's roles, so that any desktop palette works.
#pragma once
#include "platform/core/include/Types.h"

#include <QColor>

struct UiColors {
    bool dark = false;
    QColor window, base, text, accent, accentText;
    QColor card, line, controlBorder, button, buttonHover, buttonPressed;
    QColor secondaryText, disabledText, mdiArea, captionActive, captionIdle;
    QColor checkedTool, activeBorder, closeHover, barUp, barDown;
};
const UiColors& Colors();
QColor Mix(const QColor& ground, const QColor& other, double share);
inline COLORREF ToColorRef(const QColor& c) { return RGB(c.red(), c.green(), c.blue()); }
inline QColor ToQColor(COLORREF c) { return QColor(GetRValue(c), GetGValue(c), GetBValue(c)); }

// Measures of the look, in pixels.
namespace look {
constexpr int kDialogMargin = 16, kCardPaddingX = 14, kCardPaddingY = 12, kColumnGap = 16, kLabelGap = 12, kRowGap = 6;
constexpr int kFieldHeight = 26, kButtonHeight = 26, kRadius = 4, kCardRadius = 6, kNumberWidth = 112, kArrowWidth = 20;
constexpr int kGridFieldHeight = 24, kGridGap = 4;
constexpr int kMenuBarHeight = 30, kToolBarHeight = 36, kToolButton = 28, kToolIcon = 20, kStatusBarHeight = 26;
constexpr int kFontPixels = 13, kSmallFontPixels = 12;
} // namespace look
