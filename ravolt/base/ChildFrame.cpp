#include "ravolt/base/ChildFrame.h"

#include "platform/core/include/Services.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/include/Tip.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/QView.h"
#include "ravolt/base/messages.h"

#include <algorithm>
#include <utility>

constexpr UINT kQueryCenterWindow = 875;

CChildFrame::CChildFrame() { OnMessage(WM_CAPTION_BUTTON, &CChildFrame::OnCaptionButton); }

CChildFrame::~CChildFrame() { Frame().MarkWorkspaceDirty(); }

CWnd* CChildFrame::GetView() const { return GetTopWindow(); }

BOOL CChildFrame::PreCreateWindow(CREATESTRUCT& create) {
    if (!CMDIChildWnd::PreCreateWindow(create)) ReportCheck(__FILE__, __LINE__, __func__, "CMDIChildWnd::PreCreateWindow(create)");
    Frame().MarkWorkspaceDirty();
    return TRUE;
}

bool CChildFrame::SizeToClient(int cx, int cy) {
    if (IsIconic() || IsZoomed()) return false;
    const CWnd* area = GetParent();
    if (!area) return false;
    const CRect window = GetWindowRect(), client = GetClientRect(), room = area->GetClientRect();
    cx += window.Width() - client.Width();
    cy += window.Height() - client.Height();
    if (cy > room.Height()) { // then the view has a scroll bar
        cy = room.Height();
        cx += GetSystemMetrics(SM_CXVSCROLL);
    }
    cx = std::min(cx, int(room.Width()));
    CPoint corner = window.TopLeft();
    area->ScreenToClient(corner);
    return SetWindowPos(nullptr, std::min(corner.x, room.Width() - cx), std::min(corner.y, room.Height() - cy), cx, cy, SWP_NOZORDER);
}

// ---- Buttons in the caption

void CChildFrame::AddCaptionButton(std::unique_ptr<CaptionBarControl> button) {
    button->SetOwner(this);
    m_buttons.push_back(std::move(button));
    PlaceCaptionButtons();
}

// The title comes first: in a narrow window the last buttons have no place.
void CChildFrame::PlaceCaptionButtons() {
    constexpr int kLeastTitle = 100;
    const int right = GetWindowRect().Width() - GetSystemMetrics(SM_CXFRAME) - 3 * GetSystemMetrics(SM_CXSIZE);
    int x = right;
    for (const auto& button : m_buttons) {
        const bool fits = x - button->GetWidth() >= kLeastTitle;
        if (fits) x -= button->GetWidth();
        const int above = std::max((GetSystemMetrics(SM_CYSIZE) - button->GetHeight()) / 2, 2);
        button->SetPlace({fits ? x : -button->GetWidth(), GetSystemMetrics(SM_CYFRAME) + above});
    }
    ReserveCaption(right - x);
}

LRESULT CChildFrame::OnCaptionButton(WPARAM wParam, LPARAM lParam) {
    if (wParam == 0 && lParam) AddCaptionButton(std::unique_ptr<CaptionBarControl>(reinterpret_cast<CaptionBarControl*>(lParam)));
    return 1;
}

void CChildFrame::DrawCaptionButtons() {
    if (m_buttons.empty() || IsIconic() || IsZoomed()) return;
    CWindowDC dc(this);
    DrawCaptionButtons(dc);
}

void CChildFrame::DrawCaptionButtons(CDC& dc) const {
    for (size_t i = 0; i < m_buttons.size(); ++i) {
        if (m_buttons[i]->GetLeft() < 0) continue;
        if (m_pressed == int(i))
            m_buttons[i]->DrawPressed(dc);
        else
            m_buttons[i]->Draw(dc);
    }
}

int CChildFrame::HitTestCaptionButton(CPoint screen) const {
    const int x = screen.x - GetWindowRect().left;
    for (size_t i = 0; i < m_buttons.size(); ++i)
        if (x >= m_buttons[i]->GetLeft() && x < m_buttons[i]->GetLeft() + m_buttons[i]->GetWidth()) return int(i);
    return -1;
}

void CChildFrame::OnNcPaint() {
    CMDIChildWnd::OnNcPaint();
    DrawCaptionButtons();
}

BOOL CChildFrame::OnNcActivate(BOOL active) {
    const BOOL result = CMDIChildWnd::OnNcActivate(active);
    DrawCaptionButtons();
    return result;
}

void CChildFrame::OnNcMouseMove(UINT hit, CPoint screen) {
    const int button = hit == HTCAPTION && !IsIconic() ? HitTestCaptionButton(screen) : -1;
    SetTip(*this, button < 0 ? "" : m_buttons[size_t(button)]->GetHint());
    CMDIChildWnd::OnNcMouseMove(hit, screen);
}

void CChildFrame::OnNcLButtonDown(UINT hit, CPoint screen) {
    if (hit == HTCAPTION && !IsIconic()) {
        if (IsKeyPressed(VK_CONTROL)) Frame().AddToWindowSequence(*this);
        m_pressed = HitTestCaptionButton(screen);
        if (m_pressed >= 0) {
            SetCapture();
            SendMessage(WM_NCPAINT, 1);
            return;
        }
    }
    CMDIChildWnd::OnNcLButtonDown(hit, screen);
}

void CChildFrame::OnNcLButtonDblClk(UINT hit, CPoint screen) {
    if (hit == HTCAPTION && !IsIconic() && HitTestCaptionButton(screen) >= 0)
        OnNcLButtonDown(hit, screen); // a button, clicked twice in a hurry
    else
        CMDIChildWnd::OnNcLButtonDblClk(hit, screen);
}

// The click counts wherever the mouse is released.
void CChildFrame::OnLButtonUp(UINT flags, CPoint point) {
    const int pressed = std::exchange(m_pressed, -1);
    if (pressed < 0) {
        CMDIChildWnd::OnLButtonUp(flags, point);
        return;
    }
    ReleaseCapture();
    CaptionBarControl* button = m_buttons[size_t(pressed)].get();
    button->Advance();
    if (auto* view = dynamic_cast<CQView*>(GetView())) view->OnCaptionButton(*button);
    Frame().MarkWorkspaceDirty();
}

void CChildFrame::OnCaptureChanged(CWnd* next) {
    CMDIChildWnd::OnCaptureChanged(next);
    if (std::exchange(m_pressed, -1) >= 0) SendMessage(WM_NCPAINT, 1);
}

// ---- Place, focus, painting

void CChildFrame::OnWindowPosChanged(WINDOWPOS& pos) {
    CMDIChildWnd::OnWindowPosChanged(pos);
    if ((pos.flags & SWP_NOSIZE) && (pos.flags & SWP_NOMOVE)) return;
    if (!m_buttons.empty()) PlaceCaptionButtons();
    const bool isMaximized = IsZoomed(), wasMaximized = std::exchange(m_isMaximized, isMaximized);
    if (!isMaximized || !wasMaximized) Frame().MarkWorkspaceDirty(); // else it only follows the main window
    if (auto* view = dynamic_cast<CQView*>(GetView())) view->OnFrameSizeChanged(pos);
}

void CChildFrame::OnChildActivate() {
    CMDIChildWnd::OnChildActivate();
    if (CWnd* view = GetView()) view->SetFocus();
}

// The keys are its own only while it is minimised.
void CChildFrame::OnChar(UINT character, UINT, UINT) { Frame().ForwardKeyToToolbar(character); }

void CChildFrame::OnPaint() { CPaintDC dc(this); } // the view covers it

LRESULT CChildFrame::DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_SETTEXT: {
        const LRESULT result = CMDIChildWnd::DefWindowProc(message, wParam, lParam);
        DrawCaptionButtons();
        return result;
    }
    case WM_SYSCOMMAND: { // the other windows may cover what is left of it
        const HWND self = m_hWnd;
        const bool wasMinimized = IsIconic();
        const LRESULT result = CMDIChildWnd::DefWindowProc(message, wParam, lParam);
        if (FromWindowHandle(self) && IsIconic() && !wasMinimized)
            Frame().SetNote(GetWindowText() + " is minimized. The menu Window brings it back.");
        return result;
    }
    case WM_PRINT: // maximised: the menu bar shows what has no caption
        DrawCaptionButtons(*reinterpret_cast<CDC*>(wParam));
        return 0;
    case kQueryCenterWindow: { // dialogs stand over the whole area, not over one window of it
        CWnd* area = GetParent();
        if (!area) break;
        const LRESULT answer = area->SendMessage(message, wParam, lParam);
        return answer ? answer : LRESULT(area->m_hWnd);
    }
    }
    return CMDIChildWnd::DefWindowProc(message, wParam, lParam);
}
