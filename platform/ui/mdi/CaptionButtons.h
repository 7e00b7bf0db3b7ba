// The three buttons of a maximised child frame, at the end of the menu bar.
#pragma once
#include <QWidget>

#include <functional>

class CaptionButtons : public QWidget {
public:
    CaptionButtons(QWidget* parent, std::function<void(unsigned command)> pressed);
    QSize sizeHint() const override;

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    int At(const QPoint& point) const;
    std::function<void(unsigned)> m_pressed;
    int m_hot = -1, m_down = -1;
};
