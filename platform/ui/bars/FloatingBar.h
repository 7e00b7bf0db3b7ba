// The small window around a bar that floats: a narrow caption with the bar's name and a cross that hides it.
#pragma once
#include "platform/ui/include/ControlBar.h"
#include "platform/ui/include/PassiveWnd.h"

class FloatingBar : public CPassiveWnd {
public:
    explicit FloatingBar(CControlBar& bar) : m_bar(bar) {}
    bool Open(CFrameWnd& frame, CPoint screen);
    void Fit(CSize bar); // sizes itself around the bar
    static constexpr int kCaption = 22, kBorder = 4;

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
    int OnMouseActivate(CWnd* desktopWindow, UINT hit, UINT message) override;
    void OnClose() override;
    BOOL OnEraseBkgnd(CDC&) override { return TRUE; }
    void OnPaint() override;
    void OnLButtonDown(UINT flags, CPoint point) override;
    void OnLButtonDblClk(UINT flags, CPoint point) override;
    void OnMouseMove(UINT flags, CPoint point) override;
    void OnMouseLeave() override;

private:
    CRect CloseBox() const;
    CControlBar& m_bar;
    bool m_hot = false;
};
