#include "ravolt/frame/about/CreditsCtrl.h"

#include "platform/core/include/Process.h"
#include "platform/ui/include/Pictures.h"

constexpr UINT kRollTimer = 100, kStepMs = 50, kFirstStepMs = 10 * kStepMs;
constexpr COLORREF kGround = RGB(0, 0, 0);

void CCreditsCtrl::SetDataString(const std::string& markup) {
    if (std::exchange(m_markup, markup) != markup && m_hWnd) LayOut();
}

int CCreditsCtrl::OnCreate(CREATESTRUCT& create) {
    SetTimer(kRollTimer, kFirstStepMs, [this] {
        SetTimer(kRollTimer, kStepMs, [this] {
            if (!m_draggedRow && IsWindowVisible()) RollTo(m_top + 1);
        });
    });
    return CWnd::OnCreate(create);
}

void CCreditsCtrl::OnSize(UINT kind, int cx, int cy) {
    CWnd::OnSize(kind, cx, cy);
    LayOut();
}

void CCreditsCtrl::LayOut() {
    m_layout = LayOutCredits(m_markup, GetClientRect().Width());
    RollTo(m_top);
}

void CCreditsCtrl::RollTo(int top) {
    m_top = Rolls() ? (top % m_layout.height + m_layout.height) % m_layout.height : 0;
    Invalidate();
}

static void Draw(CDC& dc, const CreditsPiece& piece, CreditsLook look, int top) {
    CRect rect = piece.rect;
    rect.OffsetRect(0, -top);
    if (!dc.RectVisible(rect)) return;
    if (look.background != kNoColor) dc.FillSolidRect(rect, look.background);
    if (piece.picture) {
        const int border = (rect.Width() - piece.picture->Size().cx) / 2;
        dc.DrawBitmap(rect.left + border, rect.top + border, *piece.picture);
    } else if (look.color != kNoColor) {
        const CSelect<CFont> font(dc, look.font);
        dc.SetTextColor(look.color);
        dc.TextOut(rect.left, rect.top, piece.text);
    }
}

void CCreditsCtrl::OnPaint() {
    CPaintDC dc(this);
    dc.FillSolidRect(GetClientRect(), kGround);
    dc.SetBkMode(TRANSPARENT);
    const CreditsPiece* hovered = HoveredLink();
    for (const CreditsPiece& piece : m_layout.pieces) {
        const CreditsLook& look = &piece == hovered ? piece.hoverLook : piece.look;
        Draw(dc, piece, look, m_top);
        if (Rolls()) Draw(dc, piece, look, m_top - m_layout.height); // the beginning follows the end
    }
}

// ---- Mouse

const CreditsPiece* CCreditsCtrl::LinkPieceAt(CPoint point) const {
    if (!GetClientRect().PtInRect(point)) return nullptr;
    if (Rolls()) point.y = (point.y + m_top) % m_layout.height;
    for (const CreditsPiece& piece : m_layout.pieces)
        if (!piece.link.empty() && piece.rect.PtInRect(point)) return &piece;
    return nullptr;
}

std::string CCreditsCtrl::LinkAt(CPoint client) const {
    const CreditsPiece* piece = LinkPieceAt(client);
    return piece ? piece->link : "";
}

const CreditsPiece* CCreditsCtrl::HoveredLink() const {
    CPoint mouse = GetCursorPos();
    ScreenToClient(mouse);
    return m_draggedRow ? nullptr : LinkPieceAt(mouse);
}

BOOL CCreditsCtrl::OnSetCursor(CWnd*, UINT, UINT) {
    SetCursor(LoadStandardCursor(HoveredLink() ? IDC_HAND : IDC_ARROW));
    return TRUE;
}

void CCreditsCtrl::OnMouseMove(UINT, CPoint point) { RollTo(m_draggedRow ? *m_draggedRow - point.y : m_top); }

void CCreditsCtrl::OnLButtonDown(UINT, CPoint point) {
    if (const std::string link = LinkAt(point); !link.empty())
        ShellOpen(link);
    else if (Rolls()) {
        SetCapture();
        m_draggedRow = point.y + m_top;
    }
}

void CCreditsCtrl::OnLButtonUp(UINT, CPoint) {
    if (std::exchange(m_draggedRow, std::nullopt)) ReleaseCapture();
}

void CCreditsCtrl::OnCaptureChanged(CWnd*) { m_draggedRow.reset(); }
