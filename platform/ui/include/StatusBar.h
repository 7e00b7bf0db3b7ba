// The line at the foot of a frame: a stretching text and panes.
#pragma once
#include "platform/ui/include/ControlBar.h"

enum StatusPaneStyle : UINT {
    SBPS_NORMAL = 0,
    SBPS_NOBORDERS = 0x100,
    SBPS_POPOUT = 0x200,
    SBPS_DISABLED = 0x4000000,
    SBPS_STRETCH = 0x8000000,
    SBPS_OWNERDRAW = 0x1000
};

class CStatusBar : public CControlBar {
public:
    using CWnd::Create;
    bool Create(CWnd* parent, DWORD style = WS_CHILD | WS_VISIBLE | CBRS_BOTTOM, UINT id = 59393);
    bool SetIndicators(std::span<const UINT> ids); // each as wide as its string; the first stretches
    int CommandToIndex(UINT id) const;
    UINT GetItemID(int index) const;
    bool GetItemRect(int index, CRect& rect) const;
    void SetPaneInfo(int index, UINT id, UINT style, int width);
    UINT GetPaneStyle(int index) const;
    void SetPaneStyle(int index, UINT style);
    bool SetPaneText(int index, const std::string& text, BOOL update = TRUE);
    std::string GetPaneText(int index) const;
    void SetPaneTip(int index, const std::string& text);
    bool HostControl(int index, CWnd& control);

    CSize CalcFixedLayout(BOOL stretch, BOOL horizontal) override;
    void OnUpdateCmdUI(CFrameWnd* target, BOOL disableIfNoHandler) override;

protected:
    void OnPaint() override; // owner-drawn panes: WM_DRAWITEM to the frame with id 59393, pane and rectangle
    void OnSize(UINT kind, int cx, int cy) override;
    void OnMouseMove(UINT flags, CPoint point) override;

private:
    struct Pane {
        UINT id = 0, style = 0;
        int width = 0;
        std::string text, tip;
        CRect rect;
        CWnd* control = nullptr;
    };
    void Arrange();
    std::vector<Pane> m_panes;
};
