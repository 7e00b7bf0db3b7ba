#include "platform/ui/dialogs/FieldLabel.h"

#include <QEvent>
#include <QVariant>

void FieldLabel::Follow(QWidget* field) {
    field->installEventFilter(this);
    field->setProperty("label", Text()); // its underlined letter leads to the field
    setEnabled(field->isEnabled());
    setVisible(!field->isHidden());
}

bool FieldLabel::eventFilter(QObject* object, QEvent* event) {
    const auto* field = static_cast<QWidget*>(object);
    if (event->type() == QEvent::EnabledChange) setEnabled(field->isEnabled());
    if (event->type() == QEvent::ShowToParent || event->type() == QEvent::HideToParent) setVisible(!field->isHidden());
    return TextWidget::eventFilter(object, event);
}
