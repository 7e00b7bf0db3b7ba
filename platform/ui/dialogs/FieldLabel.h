// The text beside a field: greyed and hidden with it.
#pragma once
#include "platform/ui/controls/TextWidget.h"

class FieldLabel : public TextWidget {
public:
    using TextWidget::TextWidget;
    void Follow(QWidget* field);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;
};
