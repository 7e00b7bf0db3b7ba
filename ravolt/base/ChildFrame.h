// The frame of every child window: buttons in its caption, sizing to its view, and the mark that the workspace has changed.
#pragma once
#include "platform/ui/include/MDIFrameWnd.h"
#include "ravolt/base/CaptionBarControl.h"

#include <memory>
#include <vector>

class CChildFrame : public CMDIChildWnd {
public:
    CChildFrame();
    ~CChildFrame() override;

    bool SizeToClient(int cx, int cy); // inside the area, where it may move; false while minimised or maximised
    void AddCaptionButton(std::unique_ptr<CaptionBarControl> button); // also by WM_CAPTION_BUTTON, which hands it over too
    CWnd* GetView() const;                                            // the first child window

protected:
    BOOL PreCreateWindow(CREATESTRUCT& create) override;
    void OnNcPaint() override;
    BOOL OnNcActivate(BOOL active) override;
    void OnNcMouseMove(UINT hit, CPoint screen) override;
    void OnNcLButtonDown(UINT hit, CPoint screen) override;
    void OnNcLButtonDblClk(UINT hit, CPoint screen) override;
    void OnLButtonUp(UINT flags, CPoint point) override;
    void OnCaptureChanged(CWnd* next) override;
    void OnWindowPosChanged(WINDOWPOS& pos) override;
    void OnChildActivate() override;
    void OnChar(UINT character, UINT repeat, UINT flags) override;
    void OnPaint() override;
    LRESULT DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    LRESULT OnCaptionButton(WPARAM wParam, LPARAM lParam);
    void PlaceCaptionButtons();
    void DrawCaptionButtons();
    void DrawCaptionButtons(CDC& dc) const;
    int HitTestCaptionButton(CPoint screen) const; // -1: none

    std::vector<std::unique_ptr<CaptionBarControl>> m_buttons; // the first one is the rightmost
    int m_pressed = -1;
    bool m_isMaximized = false;
};
