// The ground of a group in dialogs and pages.
#pragma once
#include <QWidget>

class CardWidget : public QWidget {
public:
    using QWidget::QWidget;

protected:
    void paintEvent(QPaintEvent* event) override;
};
