// The header of a table: the toolkit's own, made known as a window.
#pragma once
#include "platform/ui/controls/ListCtrlPeer.h"

#include <QHeaderView>

class HeaderPeer : public ControlPeer {
public:
    using ControlPeer::ControlPeer;
    QWidget* MakeWidget(const CREATESTRUCT& create, QWidget* parent) override;
    void Created() override;
    void MoveTo(const CRect&) override {} // the table places it
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override;
    UINT ColorKind() const override { return CTLCOLOR_BTN; }
    QHeaderView* View() const { return static_cast<QHeaderView*>(Widget()); }
    RowModel* Rows() const;
    void ShowMark();

private:
    void Tell(int code, int column);
    int m_sized = -1; // the column whose border is being dragged
};
