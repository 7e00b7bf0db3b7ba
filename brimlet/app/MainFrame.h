// The program's main window with its bars. It deletes itself with its window.
#pragma once
#include "brimlet/app/ColorStatic.h"
#include "brimlet/dialogs/FilterBar.h"
#include "platform/ui/include/MDIFrameWnd.h"
#include "platform/ui/include/StatusBar.h"
#include "platform/ui/include/ToolBar.h"

class CMainFrame : public CMDIFrameWnd {
public:
    static constexpr UINT kIndicatorId = 102;

    CMainFrame();
    CFilterBar& FilterBar() { return m_filterBar; }
    void ShowAsLeft(); // in the size and place of the last time
    BOOL DestroyWindow() override;
    BOOL PreTranslateMessage(MSG& message) override;

private:
    BOOL PreCreateWindow(CREATESTRUCT& create) override;
    int OnCreate(CREATESTRUCT& create) override;
    void OnClose() override;
    void OnChar(UINT character, UINT repeat, UINT flags) override; // the first one of a symbol
    void OnInitMenuPopup(CMenu& menu, UINT index, BOOL systemMenu) override;
    void OnDropFiles(const std::vector<std::string>& paths) override;
    BOOL OnHelpInfo(HELPINFO& info) override;

    [[nodiscard]] bool CreateStatusBar();
    bool IsQueryBarShown() const { return m_filterBar.GetStyle() & WS_VISIBLE; }
    void OnQueryBar() { ShowControlBar(&m_filterBar, !IsQueryBarShown()); }
    void UpdateQueryBar(CCmdUI& ui) { ui.SetCheck(IsQueryBarShown()); }
    void UpdateIndicator(CCmdUI&);
    void FollowClock();
    void OnNewQuery();
    LRESULT OnOpenQuery(WPARAM itemName, LPARAM);

    int64_t m_lastLook = 0; // at the clock
    std::string m_timeOfLastLook;
    CToolBar m_toolBar;
    CFilterBar m_filterBar;
    CStatusBar m_statusBar;
    CColorStatic m_indicator;
};
