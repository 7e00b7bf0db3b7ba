// A dark panel whose text rolls upward without end. The user can drag it and follow its links. The dialog that shows it owns it.
#pragma once
#include "platform/ui/include/Wnd.h"
#include "ravolt/frame/about/CreditsLayout.h"

#include <optional>

class CCreditsCtrl : public CWnd {
public:
    void SetDataString(const std::string& markup);
    std::string LinkAt(CPoint client) const; // empty where there is none

protected:
    int OnCreate(CREATESTRUCT& create) override;
    void OnSize(UINT kind, int cx, int cy) override;
    BOOL OnEraseBkgnd(CDC&) override { return TRUE; }
    void OnPaint() override;
    BOOL OnSetCursor(CWnd* window, UINT hit, UINT message) override;
    void OnMouseMove(UINT flags, CPoint point) override;
    void OnLButtonDown(UINT flags, CPoint point) override;
    void OnLButtonUp(UINT flags, CPoint point) override;
    void OnCaptureChanged(CWnd* next) override;

private:
    void LayOut();
    bool Rolls() const { return m_layout.height > GetClientRect().Height(); }
    void RollTo(int top);
    const CreditsPiece* LinkPieceAt(CPoint client) const;
    const CreditsPiece* HoveredLink() const;

    std::string m_markup;
    CreditsLayout m_layout;
    int m_top = 0;                   // the row of the content at the window's top
    std::optional<int> m_draggedRow; // the row of the content that the mouse holds
};
