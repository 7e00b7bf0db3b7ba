// What a maximised child frame has no caption for, at the end of the menu bar: the buttons that it draws into its caption itself, and the
// three of every frame.
#pragma once
#include "platform/core/include/Types.h"

#include <QWidget>

class SurfacePeer;

class CaptionButtons : public QWidget {
public:
    CaptionButtons(QWidget* parent, const SurfacePeer& child);
    bool Suits(const SurfacePeer& child) const; // else new ones are due
    QSize sizeHint() const override;

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    int At(const QPoint& point) const; // one of the three, or -1
    QRect OwnPart() const;             // where the child draws
    void PressOwnPart(const QPoint& point);

    const HWND m_child;
    const int m_ownWidth;
    int m_hot = -1, m_down = -1;
};
