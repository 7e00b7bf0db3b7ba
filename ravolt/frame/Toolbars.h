// The frame's toolbars; each answers a right click in its own way.
#pragma once
#include "platform/ui/include/ToolBar.h"

class CFlatToolBar : public CToolBar { // may be docked on every side
public:
    bool Make(CWnd& frame, UINT id, const char* name, std::span<const ToolButton> buttons, bool shown);

protected:
    void OnLButtonDown(UINT flags, CPoint point) override;
    UINT CommandAt(CPoint screen) const; // 0: no button there
};

class CMainToolBar : public CFlatToolBar { // over a button: the preferences
    void OnContextMenu(CWnd* window, CPoint screen) override;
};
class CChartToolBar : public CFlatToolBar { // the preferences of charts
    void OnContextMenu(CWnd* window, CPoint screen) override;
};
class CDrawToolBar : public CFlatToolBar { // the preferences of drawing tools
    void OnContextMenu(CWnd* window, CPoint screen) override;
};
class CStudiesToolBar : public CFlatToolBar { // the dialog of the button's study in the active chart
    void OnContextMenu(CWnd* window, CPoint screen) override;
};
