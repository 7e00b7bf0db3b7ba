// From a toolkit scroll bar to the usual scroll codes and back.
#pragma once
#include "platform/ui/include/WndTypes.h"

#include <QScrollBar>

#include <functional>

// The program decides where the bar stands: the handle only follows the mouse while it is dragged.
class ScrollBarWidget : public QScrollBar {
public:
    using Told = std::function<void(int code, int position)>;
    ScrollBarWidget(Qt::Orientation direction, QWidget* parent, Told told);
    void Show(const SCROLLINFO& info);

private:
    void Tell(int action);
    void Released();
    Told m_told;
    int m_position = 0;
};

void MergeScrollInfo(SCROLLINFO& kept, const SCROLLINFO& given); // takes what the mask names, and keeps the position in range
int ScrollLimit(const SCROLLINFO& info);
