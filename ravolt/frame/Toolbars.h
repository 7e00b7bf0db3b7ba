// The frame's toolbars; each answers a right click in its own way.
#pragma once
#include "ravolt/frame/FlatToolBar.h"

class CMainToolBar : public CFlatToolBar { // over a button: the preferences
    void OnContextMenu(CWnd* window, CPoint screen) override;
};
class CChartToolBar : public CFlatToolBar { // the preferences of charts
    void OnContextMenu(CWnd* window, CPoint screen) override;
};
class CDrawToolBar : public CFlatToolBar { // the start values of the tool
    void OnContextMenu(CWnd* window, CPoint screen) override;
};
class CStudiesToolBar : public CFlatToolBar { // the dialog of the study in the active chart
    void OnContextMenu(CWnd* window, CPoint screen) override;
};
