#include "platform/ui/controls/GroupBox.h"

#include "platform/ui/controls/TextWidget.h"
#include "platform/ui/style/Colors.h"

#include <QLayout>

GroupBox::GroupBox(const QString& heading, bool framed, QWidget* parent)
    : QWidget(parent), m_heading(new TextWidget(heading, this)), m_body(framed ? new CardWidget(this) : new QWidget(this)) {
    m_heading->SetHeading(true);
    m_heading->setVisible(!heading.isEmpty());
}

void GroupBox::SetHeading(const QString& heading) {
    m_heading->SetText(heading);
    m_heading->setVisible(!heading.isEmpty());
    resizeEvent(nullptr);
}

bool GroupBox::HasHeading() const { return !m_heading->Text().isEmpty(); }
int GroupBox::HeadingHeight() const { return HasHeading() ? m_heading->sizeHint().height() + look::kRowGap + 2 : 0; }

QSize GroupBox::sizeHint() const {
    const QLayout* layout = m_body->layout();
    const QSize body =
        layout ? layout->sizeHint().expandedTo(layout->minimumSize()) : QSize(); // lists wish for nothing, but have a least size
    return {qMax(body.width(), HasHeading() ? m_heading->sizeHint().width() + 2 : 0), body.height() + HeadingHeight()};
}

int GroupBox::HeightFor(int width) const {
    QLayout* layout = m_body->layout();
    if (!layout || !layout->hasHeightForWidth()) return sizeHint().height();
    return qMax(layout->totalHeightForWidth(width), layout->totalMinimumSize().height()) + HeadingHeight();
}

void GroupBox::resizeEvent(QResizeEvent*) {
    const int top = HeadingHeight();
    m_heading->setGeometry(2, 0, width() - 2, m_heading->sizeHint().height());
    m_body->setGeometry(0, top, width(), height() - top);
}
