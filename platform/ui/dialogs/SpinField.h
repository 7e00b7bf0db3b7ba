// One painted frame around a number and its arrows.
#pragma once
#include <QWidget>

class SpinField : public QWidget {
public:
    explicit SpinField(QWidget* parent) : QWidget(parent) {}
    void Hold(QWidget* field, QWidget* arrows);
    QSize sizeHint() const override;

protected:
    bool eventFilter(QObject* object, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    QWidget *m_field = nullptr, *m_arrows = nullptr;
};
