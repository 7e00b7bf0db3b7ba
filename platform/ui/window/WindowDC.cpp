// Contexts on windows.
#include "platform/qt.h"
#include "platform/ui/drawing/DenseCanvas.h"
#include "platform/ui/drawing/DrawState.h"
#include "platform/ui/window/PaintCycle.h"
#include "platform/ui/window/SurfacePeer.h"

#include <QAbstractScrollArea>
#include <QPainter>
#include <QWidget>

// Without a surface (a toolkit control, no window) the context only measures.
static SurfacePeer* Open(DrawState& s, CWnd* window) {
    if (!window) return nullptr;
    s.window = window->m_hWnd;
    if (CFont* font = window->GetFont(); font && font->IsValid()) s.now.font = font->Face(), s.now.fontObject = font;
    return dynamic_cast<SurfacePeer*>(window->Peer());
}

static void OnClient(DrawState& s, SurfacePeer& peer, std::vector<CRect> allowed) {
    const QPoint origin = peer.ClientArea().topLeft();
    s.canvas = CanvasOn(peer.Surface(), CPoint{origin.x(), origin.y()}, std::move(allowed));
}

CClientDC::CClientDC(CWnd* window) {
    if (SurfacePeer* peer = Open(*m_state, window); peer && peer->Surface()) OnClient(*m_state, *peer, {FromQt(peer->ClientArea())});
}

CWindowDC::CWindowDC(CWnd* window) {
    if (SurfacePeer* peer = Open(*m_state, window); peer && peer->Surface()) m_state->canvas = CanvasOn(peer->Surface());
}

CPaintDC::CPaintDC(CWnd* window) {
    SurfacePeer* peer = Open(*m_state, window);
    if (!peer || !peer->Surface()) return;
    bool erase = false;
    const QRect client = peer->ClientArea();
    std::vector<CRect> allowed;
    for (const QRect& rect : peer->TakeInvalid(erase)) allowed.push_back(FromQt(rect.translated(client.topLeft()) & client));
    OnClient(*m_state, *peer, std::move(allowed));
    GetClipBox(m_rcPaint);
    if (erase && !m_rcPaint.IsRectEmpty()) {
        SaveDC();
        ::SendMessage(m_state->window, WM_ERASEBKGND, WPARAM(static_cast<CDC*>(this)));
        RestoreDC(1);
    }
}

CPaintDC::~CPaintDC() = default;

CDC* CWnd::GetDC() { return new CClientDC(this); }
void CWnd::ReleaseDC(CDC* dc) { delete dc; }

// ---- What has to be painted

void CWnd::Invalidate(BOOL erase) { InvalidateRect(nullptr, erase); }

void CWnd::InvalidateRect(const CRect* rect, BOOL erase) {
    if (auto* surface = dynamic_cast<SurfacePeer*>(m_peer))
        surface->Invalidate(ToQt(rect ? *rect : GetClientRect()), erase);
    else if (m_peer && m_peer->Widget()) {
        if (!rect) m_peer->ColorsChanged(); // whoever chooses a control's colours is asked at each paint, by what programs know
        m_peer->Widget()->update();
        if (auto* scrolled = qobject_cast<QAbstractScrollArea*>(m_peer->Widget())) scrolled->viewport()->update();
    }
}

BOOL CWnd::GetUpdateRect(CRect& rect) const {
    auto* surface = dynamic_cast<SurfacePeer*>(m_peer);
    rect = surface ? FromQt(surface->Invalid().boundingRect()) : CRect();
    return !rect.IsRectEmpty();
}

void CWnd::UpdateWindow() {
    auto* surface = dynamic_cast<SurfacePeer*>(m_peer);
    if (!surface) return;
    const HWND window = m_hWnd;
    surface->PaintNow();
    if (WindowPeer::Of(window) != surface || !surface->Surface() || !surface->Widget()) return;
    QRegion changed;
    for (const CRect& box : surface->Surface()->changed) changed += ToQt(box);
    surface->Surface()->changed.clear();
    if (!changed.isEmpty()) surface->Widget()->repaint(changed);
}

void CWnd::RedrawWindow() {
    Invalidate();
    UpdateWindow();
    for (CWnd* child : GetChildren()) child->RedrawWindow();
}
