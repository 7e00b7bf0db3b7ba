// The frame's toolbars: making, showing, docking, and keeping their places.
#pragma once
#include "ravolt/frame/FramePart.h"
#include "ravolt/frame/OptionToolBar.h"
#include "ravolt/frame/Toolbars.h"

class FrameBars : public FramePart {
public:
    explicit FrameBars(CMainFrame& frame);
    void Create(); // a bar that cannot be made is left out
    void DockAll();
    void LoadState(); // as the last run left them
    void SaveState() const;

    CMainToolBar m_wndMainToolBar;
    CChartToolBar m_wndChartToolBar;
    CFlatToolBar m_wndQuotesToolBar, m_wndBrowserToolBar;
    COptionToolBar m_wndOptionToolBar;
    CDrawToolBar m_wndDrawToolBar;
    CStudiesToolBar m_wndStudiesToolBar, m_wndWaveToolBar;

private:
    void OnToggleBar(UINT id);
    void OnUpdateToggleBar(CCmdUI& ui);
    void DockNextTo(CControlBar& bar, CControlBar& neighbour);
};
