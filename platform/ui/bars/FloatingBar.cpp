#include "platform/ui/bars/FloatingBar.h"

#include "platform/qt.h"
#include "platform/ui/bars/DockLayout.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/FrameWnd.h"
#include "platform/ui/style/Colors.h"
#include "platform/ui/style/Style.h"
#include "platform/ui/window/SurfacePainter.h"

// Buttons leave the keys to the window that has them. Boxes need them.
std::unique_ptr<WindowPeer> FloatingBar::MakePeer(const CREATESTRUCT& create) {
    return m_bar.GetChildren().empty() ? CPassiveWnd::MakePeer(create) : CWnd::MakePeer(create);
}

bool FloatingBar::Open(CFrameWnd& frame, CPoint screen) {
    m_hot = false; // the mouse was on the cross that closed the window before
    return Create("AfxMiniDockFrame", m_bar.GetWindowText(), WS_POPUP, {screen, CSize{100, 60}}, &frame, 0, WS_EX_TOOLWINDOW);
}

void FloatingBar::Fit(CSize bar) {
    m_bar.MoveWindow(kBorder, kCaption, bar.cx, bar.cy);
    SetWindowPos(nullptr, 0, 0, bar.cx + 2 * kBorder, bar.cy + kCaption + kBorder, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    Invalidate();
}

// Behind a tool he goes on in the window that it works on, not in a dialog beside that.
int FloatingBar::OnMouseActivate(CWnd* desktopWindow, UINT hit, UINT message) {
    if (dynamic_cast<CDialog*>(GetActiveWindow())) m_bar.GetDockingFrame()->SetActiveWindow();
    return CPassiveWnd::OnMouseActivate(desktopWindow, hit, message);
}

// Alt+F4 ends the program, whichever of its windows has the keys. Destroyed here, the bar would be lost until the next start.
void FloatingBar::OnClose() {
    CFrameWnd* frame = m_bar.GetDockingFrame();
    if (frame->IsWindowEnabled()) frame->PostMessage(WM_CLOSE);
}

CRect FloatingBar::CloseBox() const {
    const CRect client = GetClientRect();
    return {client.right - kCaption, 1, client.right - 2, kCaption - 1};
}

void FloatingBar::OnPaint() {
    CPaintDC dc(this);
    SurfacePainter painter(static_cast<SurfacePeer&>(*Peer()), dc.m_rcPaint);
    const UiColors& c = Colors();
    const CRect client = GetClientRect(), close = CloseBox();
    const QRect all(0, 0, client.Width(), client.Height());
    painter->fillRect(all, c.window);
    DrawBorder(*painter, all, c.controlBorder);
    painter->setPen(c.secondaryText);
    painter->setFont(InterfaceFont(look::kSmallFontPixels));
    const QRect text(kBorder + 4, 0, close.left - kBorder - 8, kCaption);
    painter->drawText(text, Qt::AlignVCenter | Qt::AlignLeft,
                      painter->fontMetrics().elidedText(ToQt(m_bar.GetWindowText()), Qt::ElideRight, text.width()));
    const QRect box = ToQt(close);
    if (m_hot) painter->fillRect(box, c.closeHover);
    DrawMark(*painter, Mark::Close, QRectF(box), m_hot ? QColor(Qt::white) : c.secondaryText, 1.2);
}

void FloatingBar::OnLButtonDown(UINT, CPoint point) {
    if (!CloseBox().PtInRect(point)) return DockLayout::Drag(m_bar, CurrentMessage().pt);
    m_bar.GetDockingFrame()->ShowControlBar(&m_bar, FALSE);
}

void FloatingBar::OnLButtonDblClk(UINT, CPoint point) {
    if (!CloseBox().PtInRect(point)) DockLayout::Toggle(m_bar);
}

void FloatingBar::OnMouseMove(UINT, CPoint point) {
    const bool hot = CloseBox().PtInRect(point);
    if (hot) TrackMouseLeave();
    if (std::exchange(m_hot, hot) != hot) InvalidateRect(CloseBox());
}

void FloatingBar::OnMouseLeave() {
    if (std::exchange(m_hot, false)) InvalidateRect(CloseBox());
}
