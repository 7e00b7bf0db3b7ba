#include "platform/ui/style/Colors.h"

#include "platform/ui/include/GdiObjects.h"
#include "platform/ui/include/LookColors.h"
#include "platform/ui/include/WndTypes.h"

#include <QApplication>
#include <QPalette>

#include <cmath>

QColor Mix(const QColor& ground, const QColor& other, double share) {
    const auto part = [share](int a, int b) { return int(std::lround(a + (b - a) * share)); };
    return {part(ground.red(), other.red()), part(ground.green(), other.green()), part(ground.blue(), other.blue())};
}

static UiColors Make(const QPalette& palette) {
    UiColors c;
    const QColor w = c.window = palette.color(QPalette::Active, QPalette::Window),
                 t = c.text = palette.color(QPalette::Active, QPalette::WindowText);
    const QColor a = c.accent = palette.color(QPalette::Active, QPalette::Highlight);
    c.base = palette.color(QPalette::Active, QPalette::Base);
    c.accentText = palette.color(QPalette::Active, QPalette::HighlightedText);
    const bool dark = c.dark = qGray(w.rgb()) < 128;
    const QColor white(Qt::white);
    c.card = dark ? Mix(w, t, 0.045) : Mix(w, white, 0.75);
    c.line = Mix(w, t, dark ? 0.13 : 0.11);
    c.controlBorder = Mix(w, t, 0.32);
    c.button = dark ? Mix(w, t, 0.10) : white;
    c.buttonHover = Mix(c.button, a, dark ? 0.16 : 0.08);
    c.buttonPressed = Mix(c.button, a, dark ? 0.30 : 0.18);
    c.secondaryText = Mix(t, w, 0.32);
    c.disabledText = Mix(t, w, 0.55);
    c.mdiArea = dark ? Mix(w, Qt::black, 0.35) : Mix(w, t, 0.10);
    c.captionActive = dark ? Mix(w, t, 0.12) : white;
    c.captionIdle = Mix(w, t, 0.03);
    c.checkedTool = Mix(w, a, dark ? 0.32 : 0.16);
    c.activeBorder = Mix(w, a, 0.75);
    c.closeHover = QColor(0xD9404C);
    c.barUp = dark ? QColor(0x3FB68B) : QColor(0x0F8A5F);
    c.barDown = dark ? QColor(0xF0616D) : QColor(0xD43A4A);
    return c;
}

const UiColors& Colors() {
    static UiColors colors;
    static qint64 key = -1;
    const QPalette palette = QApplication::palette();
    if (palette.cacheKey() != key) key = palette.cacheKey(), colors = Make(palette);
    return colors;
}

COLORREF GetSysColor(int which) {
    const UiColors& c = Colors();
    switch (which) {
    case COLORREF(COLOR_MENU):
    case COLOR_BTNFACE: return ToColorRef(c.window);
    case COLOR_WINDOW: return ToColorRef(c.base);
    case COLOR_MENUTEXT:
    case COLOR_WINDOWTEXT:
    case COLOR_CAPTIONTEXT:
    case COLOR_BTNTEXT: return ToColorRef(c.text);
    case COLOR_APPWORKSPACE: return ToColorRef(c.mdiArea);
    case COLOR_HIGHLIGHT: return ToColorRef(c.accent);
    case COLOR_HIGHLIGHTTEXT: return ToColorRef(c.accentText);
    case COLOR_ACTIVECAPTION: return ToColorRef(c.captionActive);
    case COLOR_INACTIVECAPTION: return ToColorRef(c.captionIdle);
    case COLOR_GRAYTEXT: return ToColorRef(c.disabledText);
    case COLOR_INACTIVECAPTIONTEXT: return ToColorRef(c.secondaryText);
    }
    return ToColorRef(c.controlBorder);
}

COLORREF GetLookColor(LookColor which) {
    const UiColors& c = Colors();
    switch (which) {
    case LookColor::Card: return ToColorRef(c.card);
    case LookColor::Line: return ToColorRef(c.line);
    case LookColor::Good: return ToColorRef(c.barUp);
    case LookColor::Bad: break;
    }
    return ToColorRef(c.barDown);
}

CBrush* GetSysColorBrush(int which) {
    static CBrush brushes[32];
    CBrush& brush = brushes[which & 31];
    brush = CBrush(GetSysColor(which));
    return &brush;
}
