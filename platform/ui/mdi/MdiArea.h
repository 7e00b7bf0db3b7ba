// The middle of a frame with child frames: which one is active, how they are arranged, and the scroll bars that reach those outside.
#pragma once
#include "platform/ui/include/MDIFrameWnd.h"
#include "platform/ui/window/SurfacePeer.h"

class MdiArea : public CWnd {
public:
    explicit MdiArea(CMDIFrameWnd& frame) : m_frame(frame) {}
    bool Create(DWORD scrollBars);

    CMDIFrameWnd& Frame() const { return m_frame; }
    CMDIChildWnd* Active() const;
    std::vector<CMDIChildWnd*> Frames(bool alsoHidden = false) const; // topmost first

    void Activate(CMDIChildWnd* child, bool keepSize = false); // null: none. A maximised one hands its size on unless `keepSize`
    void ActivateNext(bool backwards);
    void Leaves(CMDIChildWnd& child); // hidden, minimised or gone: the next one takes over
    void StateChanged(CMDIChildWnd& child);
    void RedrawCorner(); // of the menu bar

    void Tile(bool below);
    void Cascade();
    void ArrangeMinimized();
    void FitFilled();
    CRect NextPlace(); // of a new child
    void UpdateScrolling();
    void SetEmptyText(const std::string& text);

protected:
    void OnPaint() override;
    void OnSize(UINT kind, int cx, int cy) override;
    void OnHScroll(UINT code, UINT position, CWnd* bar) override;
    void OnVScroll(UINT code, UINT position, CWnd* bar) override;
    LRESULT DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void Scroll(int bar, UINT code);
    void RestoreAll();
    void HideScrollBars();
    void KeepFilled(CSize before, CSize now);
    CRect FreeArea();
    CMDIFrameWnd& m_frame;
    HWND m_active = 0;
    std::string m_emptyText;
    CSize m_size; // with the place of the scroll bars: a child outside must not keep the others from filling the area
    int m_opened = 0;
    bool m_arranging = false;
};

// A child frame: as large as the area when maximised, only a caption when minimised.
class ChildFramePeer : public SurfacePeer {
public:
    using SurfacePeer::SurfacePeer;
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override;
    void Show(int how) override;
    void SetState(int state); // SW_SHOWNORMAL, SW_SHOWMINIMIZED, SW_SHOWMAXIMIZED

private:
    int m_beforeMinimized = SW_SHOWNORMAL;
};
