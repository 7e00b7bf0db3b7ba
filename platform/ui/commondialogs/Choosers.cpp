// Colours, fonts, printers.
#include "platform/core/include/Services.h"
#include "platform/qt.h"
#include "platform/ui/dialogs/ToolkitDialog.h"
#include "platform/ui/drawing/ToolkitDC.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/Printing.h"

#include <QCheckBox>
#include <QColorDialog>
#include <QFontDialog>
#include <QGroupBox>
#include <QVariant>

namespace {
QColor ToColor(COLORREF color) { return QColor(int(color & 255), int(color >> 8 & 255), int(color >> 16 & 255)); }
COLORREF FromColor(const QColor& color) { return COLORREF(color.red() | color.green() << 8 | color.blue() << 16); }
constexpr int kCustomColors = 16;
constexpr int kUnitsPerInch = 96, kPointsPerInch = 72;
constexpr QSize kFontDialogSize(560, 520); // at the toolkit's own size the lists show three entries
constexpr int kSampleHeight = 110;
} // namespace

CColorDialog::CColorDialog(COLORREF color, COLORREF custom[16], CWnd* parent) : m_color(color), m_custom(custom), m_parent(parent) {}

int CColorDialog::DoModal() {
    for (int i = 0; m_custom && i < kCustomColors; ++i) QColorDialog::setCustomColor(i, ToColor(m_custom[i]));
    QColorDialog window(ToColor(m_color));
    window.setOption(QColorDialog::DontUseNativeDialog);
    const bool chosen = RunToolkitDialog(window, m_parent) == QDialog::Accepted;
    for (int i = 0; m_custom && i < kCustomColors; ++i) m_custom[i] = FromColor(QColorDialog::customColor(i));
    if (!chosen) return IDCANCEL;
    m_color = FromColor(window.selectedColor());
    return IDOK;
}

CFontDialog::CFontDialog(LOGFONT& font, BOOL effects, CWnd* parent) : m_font(font), m_effects(effects), m_parent(parent) {}

int CFontDialog::DoModal() {
    CFont current;
    current.CreateFontIndirect(m_font);
    QFontDialog window;
    window.setOption(QFontDialog::DontUseNativeDialog);
    window.resize(kFontDialogSize);
    // The toolkit's factor enlarges all on a dense screen already; its points must not be counted by that screen's dots as well.
    for (const char* dotsPerInch : {"_q_customDpiX", "_q_customDpiY"}) window.setProperty(dotsPerInch, kUnitsPerInch);
    window.setCurrentFont(ToolkitFont(current));
    for (QGroupBox* group : window.findChildren<QGroupBox*>()) {
        if (m_effects) break;
        const bool isSample = !group->findChild<QCheckBox*>();
        group->setVisible(isSample);
        if (isSample) group->setMinimumHeight(kSampleHeight); // the effects beside it gave it its room
    }
    if (RunToolkitDialog(window, m_parent) != QDialog::Accepted) return IDCANCEL;
    const QFont font = window.selectedFont();
    const int pixels = font.pixelSize() > 0 ? font.pixelSize() : qRound(font.pointSizeF() * kUnitsPerInch / kPointsPerInch);
    m_font.lfHeight = -pixels;
    m_font.lfWeight = font.bold() ? 700 : 400;
    m_font.lfItalic = font.italic();
    if (m_effects) {
        m_font.lfUnderline = font.underline();
        m_font.lfStrikeOut = font.strikeOut();
    }
    const std::string name = FromQt(font.family());
    std::fill(std::begin(m_font.lfFaceName), std::end(m_font.lfFaceName), char(0));
    name.copy(m_font.lfFaceName, sizeof m_font.lfFaceName - 1);
    return IDOK;
}

CPrintDialog::CPrintDialog(BOOL setupOnly, CWnd* parent) : m_setupOnly(setupOnly), m_parent(parent) {}

int CPrintDialog::DoModal() {
    CPrintInfo info;
    return (m_setupOnly ? AskPrinterSetup(m_parent) : AskPrinter(m_parent, info)) ? IDOK : IDCANCEL;
}
