#include "platform/ui/dialogs/SpinField.h"

#include "platform/ui/style/Colors.h"
#include "platform/ui/style/Style.h"

#include <QEvent>
#include <QPainter>
#include <QVariant>

void SpinField::Hold(QWidget* field, QWidget* arrows) {
    m_field = field, m_arrows = arrows;
    for (QWidget* part : {field, arrows}) {
        part->setParent(this);
        part->show();
    }
    field->installEventFilter(this);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    resizeEvent(nullptr);
}

QSize SpinField::sizeHint() const { return {look::kNumberWidth, look::kFieldHeight}; }

bool SpinField::eventFilter(QObject* object, QEvent* event) {
    if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut || event->type() == QEvent::EnabledChange) update();
    if (event->type() == QEvent::ShowToParent || event->type() == QEvent::HideToParent) setVisible(!m_field->isHidden());
    return QWidget::eventFilter(object, event);
}

void SpinField::paintEvent(QPaintEvent*) {
    if (!m_field) return;
    QPainter painter(this);
    const UiColors& c = Colors();
    const bool enabled = m_field->isEnabled();
    const QColor fill = m_field->property("ownColors").toBool() ? m_field->palette().color(QPalette::Base)
                        : enabled                               ? c.base
                                                                : Mix(c.base, c.window, 0.6);
    DrawField(painter, rect(), fill, m_field->hasFocus(), enabled);
}

void SpinField::resizeEvent(QResizeEvent*) {
    if (!m_field) return;
    m_field->setGeometry(6, 2, width() - 6 - look::kArrowWidth, height() - 4);
    m_arrows->setGeometry(width() - look::kArrowWidth, 0, look::kArrowWidth, height());
}
