#include "platform/ui/controls/TextWidget.h"

#include "platform/ui/style/Colors.h"
#include "platform/ui/style/Style.h"

#include <QEvent>
#include <QPainter>
#include <QStyle>
#include <QVariant>

TextWidget::TextWidget(const QString& text, QWidget* parent) : QWidget(parent), m_text(text) {}

void TextWidget::SetText(const QString& text) {
    m_text = text;
    m_hint = {};
    updateGeometry();
    update();
}

void TextWidget::SetWrap(int width) {
    m_wrap = width;
    QSizePolicy policy = sizePolicy();
    policy.setHeightForWidth(width > 0);
    setSizePolicy(policy);
    SetText(m_text);
}

void TextWidget::SetPicture(const QPixmap& picture) {
    m_picture = picture;
    SetText(m_text);
}

void TextWidget::SetHeading(bool heading) { setFont(heading ? InterfaceFont(look::kFontPixels, true) : QFont()); }

int TextWidget::Flags() const { return int(m_alignment) | (m_prefix ? Qt::TextShowMnemonic : 0) | (m_wrap ? Qt::TextWordWrap : 0); }

QSize TextWidget::sizeHint() const {
    if (!m_picture.isNull()) return m_picture.size() / m_picture.devicePixelRatio();
    if (!m_hint.isValid()) {
        ensurePolished();
        m_hint = fontMetrics()
                     .boundingRect(QRect(0, 0, m_wrap ? m_wrap : QWIDGETSIZE_MAX, QWIDGETSIZE_MAX),
                                   Flags() & ~int(Qt::AlignVertical_Mask | Qt::AlignHorizontal_Mask), m_text)
                     .size()
                 + QSize(1, 0);
        m_hint.setHeight(qMax(m_hint.height(), fontMetrics().height()));
    }
    return m_hint;
}

int TextWidget::heightForWidth(int width) const {
    if (!m_wrap) return sizeHint().height();
    return fontMetrics().boundingRect(QRect(0, 0, width, QWIDGETSIZE_MAX), Flags() & ~int(Qt::AlignVertical_Mask), m_text).height();
}

void TextWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    if (property("ownColors").toBool()) painter.fillRect(rect(), palette().color(QPalette::Window));
    if (!m_picture.isNull()) return painter.drawPixmap(QStyle::alignedRect(Qt::LeftToRight, m_alignment, sizeHint(), rect()), m_picture);
    painter.setPen(palette().color(QPalette::WindowText));
    painter.drawText(rect(), Flags(), m_text);
}

void TextWidget::changeEvent(QEvent* event) {
    if (event->type() == QEvent::FontChange) SetText(m_text);
    if (event->type() == QEvent::EnabledChange || event->type() == QEvent::PaletteChange) update();
    QWidget::changeEvent(event);
}
