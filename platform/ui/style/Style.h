// The look of all toolkit widgets: quiet surfaces, one accent colour. Set once for the whole application.
#pragma once
#include <QFont>
#include <QPixmap>
#include <QProxyStyle>

class SuiteStyle : public QProxyStyle {
public:
    SuiteStyle();
    void polish(QPalette& palette) override;
    void polish(QWidget* widget) override;
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const override;
    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const override;
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override;
    QRect subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part, const QWidget* widget) const override;
    QRect subElementRect(SubElement element, const QStyleOption* option, const QWidget* widget) const override;
    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& size, const QWidget* widget) const override;
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override;
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget, QStyleHintReturn* result) const override;
    QIcon standardIcon(StandardPixmap which, const QStyleOption* option, const QWidget* widget) const override;
    QPixmap standardPixmap(StandardPixmap which, const QStyleOption* option, const QWidget* widget) const override;
};

void SetUpDensity(); // before the first window
// Style, palette and font of the application. They follow the desktop from then on, and `tellWindows` is called after each change of
// colours.
void SetUpLook(void (*tellWindows)());
void UsePalette(bool dark); // the fixed one, light or dark
bool UsesFixedColors();     // without a display, while driven from outside, or when RAVOLT_LOOK says light or dark

QFont InterfaceFont(int pixels = 13, bool bold = false);

// How a chosen row is painted. Keys such as Delete mean it only in the list that has them, so in any other it is paler.
struct RowMark {
    QColor ground, text;
};
RowMark MarkIn(const QWidget& list);

// Small drawings that style, captions and bars share.
enum class Mark { ChevronDown, ChevronUp, ChevronRight, ChevronLeft, Tick, Dot, Close, Minimize, Maximize, Restore };
void DrawMark(QPainter& painter, Mark mark, const QRectF& box, const QColor& color, double width = 1.4);
// One unit wide along the inside of `rect`. A pen would lie half beside it on a dense screen.
void DrawBorder(QPainter& painter, const QRect& rect, const QColor& color);
// A rounded frame for anything to type into.
void DrawField(QPainter& painter, const QRectF& rect, const QColor& fill, bool focused, bool enabled);
QColor ButtonFill(const QStyleOption* option); // by its state: pointed at, pressed, disabled
void DrawCard(QPainter& painter, const QRectF& rect);
// Black and pure blue of a picture become the text and the accent colour.
QPixmap Recolour(const QImage& picture, bool enabled = true);
