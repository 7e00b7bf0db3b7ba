// Bars at the edges of a frame: tools, dialog rows, status. Docked on a side or floating.
#pragma once
#include "platform/ui/include/DlgRows.h"
#include "platform/ui/include/Wnd.h"

#include <span>

enum ControlBarStyle : DWORD {
    CBRS_FLOATING = 1,
    CBRS_SIZE_FIXED = 2,
    CBRS_SIZE_DYNAMIC = 4,
    CBRS_TOOLTIPS = 0x10,
    CBRS_FLYBY = 0x20,
    CBRS_BORDER_ANY = 0xF00,
    CBRS_ALIGN_LEFT = 0x1000,
    CBRS_ALIGN_TOP = 0x2000,
    CBRS_ALIGN_RIGHT = 0x4000,
    CBRS_ALIGN_BOTTOM = 0x8000,
    CBRS_ALIGN_ANY = 0xF000,
    CBRS_ORIENT_HORZ = 0xA000,
    CBRS_ORIENT_VERT = 0x5000,
    CBRS_TOP = 0x2000,
    CBRS_BOTTOM = 0x8000,
    CBRS_LEFT = 0x1000,
    CBRS_RIGHT = 0x4000
};
enum LayoutMode : DWORD {
    LM_STRETCH = 1,
    LM_HORZ = 2,
    LM_MRUWIDTH = 4,
    LM_HORZDOCK = 8,
    LM_VERTDOCK = 16,
    LM_LENGTHY = 32,
    LM_COMMIT = 64
};

// The gripper and the free ground of a dockable bar drag it. What its controls tell, and what they ask to have drawn, goes on to the frame.
class CControlBar : public CWnd {
public:
    CControlBar();
    ~CControlBar() override;
    DWORD GetBarStyle() const { return m_dwStyle; }
    void SetBarStyle(DWORD style);
    void EnableDocking(DWORD sides); // none: the bar stays where it is
    bool IsFloating() const { return m_dwStyle & CBRS_FLOATING; }
    CFrameWnd* GetDockingFrame() const { return m_frame; }
    void SetBorders(const CRect& borders); // room around the inside: gripper at its beginning
    int GetCount() const { return m_nCount; }

    virtual CSize CalcFixedLayout(BOOL stretch, BOOL horizontal);
    virtual CSize CalcDynamicLayout(int length, DWORD mode);
    virtual void DrawBorders(CDC& dc, CRect& rect);
    virtual void DrawGripper(CDC& dc, const CRect& rect);
    void CalcInsideRect(CRect& rect, BOOL horizontal) const;
    virtual void OnUpdateCmdUI(CFrameWnd* target, BOOL disableIfNoHandler);

    UINT m_nMRUWidth = 32767; // of the floating bar
    BOOL m_bDelayedButtonLayout = TRUE;
    int m_nCount = 0;

protected:
    friend class CFrameWnd;
    friend class DockLayout;
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
    BOOL PreCreateWindow(CREATESTRUCT& create) override; // takes the bar's own bits out of the style
    int OnCreate(CREATESTRUCT& create) override;
    void OnDestroy() override;
    void OnPaint() override;
    DWORD m_dwStyle = 0, m_dockSides = 0;
    CFrameWnd* m_frame = nullptr;
    CRect m_borders{6, 4, 6, 4};
};

// Dialog rows in a bar, side by side. Its controls tell the bar first, then the frame.
class CDialogBar : public CControlBar {
public:
    CDialogBar();
    ~CDialogBar() override;
    using CWnd::Create;
    bool Create(CWnd* parent, std::span<const DlgRow> rows, void* record, DWORD style, UINT id); // the record must live as long as the bar
    CSize CalcFixedLayout(BOOL stretch, BOOL horizontal) override;
    BOOL UpdateData(BOOL save = TRUE);
    BOOL PreTranslateMessage(MSG& message) override;
    CSize m_sizeDefault; // at least

protected:
    BOOL OnCommandNotice(UINT id, int code, CWnd* control) override;
    std::unique_ptr<class DlgPanel> m_panel;
};
