#include "platform/core/include/Text.h"
#include "platform/core/include/TypedNumber.h"
#include "platform/ui/controls/EditPeer.h"
#include "platform/ui/controls/SpinPeer.h"
#include "platform/ui/style/Colors.h"
#include "platform/ui/style/Style.h"

#include <QBasicTimer>
#include <QGuiApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QTimerEvent>

#include <algorithm>

namespace {

class ArrowsWidget : public QWidget {
public:
    ArrowsWidget(SpinPeer& peer, QWidget* parent) : QWidget(parent), m_peer(&peer) { setAttribute(Qt::WA_Hover); }
    QSize sizeHint() const override { return {look::kArrowWidth, look::kFieldHeight}; }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        const UiColors& c = Colors();
        for (int part : {1, -1}) {
            const QRectF half = Half(part);
            const QColor ink = !isEnabled() ? c.disabledText : m_pressed == part ? c.accent : c.secondaryText;
            if (m_peer->style & UDS_HORZ)
                DrawMark(painter, part > 0 ? Mark::ChevronRight : Mark::ChevronLeft, half, ink, 1.2);
            else
                DrawMark(painter, part > 0 ? Mark::ChevronUp : Mark::ChevronDown, half, ink, 1.2);
        }
    }
    void mousePressEvent(QMouseEvent* event) override {
        if (event->button() != Qt::LeftButton) return;
        m_pressed = Half(1).contains(event->pos()) ? 1 : -1;
        m_steps = 0;
        m_timer.start(350, this);
        update();
        if (WindowPeer* field = WindowPeer::Of(m_peer->buddy)) field->Wnd().SetFocus(); // who goes on typing means this number
        m_peer->Step(m_pressed);
    }
    void mouseReleaseEvent(QMouseEvent*) override {
        Stop();
        if (auto* field = dynamic_cast<EditPeer*>(WindowPeer::Of(m_peer->buddy)); field && field->Line()) field->Line()->selectAll();
    }
    void changeEvent(QEvent* event) override {
        if (event->type() == QEvent::EnabledChange) Stop();
    }
    void hideEvent(QHideEvent*) override { Stop(); }
    void timerEvent(QTimerEvent*) override {
        if (!(QGuiApplication::mouseButtons() & Qt::LeftButton)) return Stop(); // a message box came between
        m_timer.start(++m_steps < 20 ? 60 : 15, this);                          // the longer it is held, the faster
        m_peer->Step(m_pressed);
    }

private:
    QRectF Half(int part) const {
        const QRectF r = rect();
        if (m_peer->style & UDS_HORZ) return part > 0 ? r.adjusted(r.width() / 2, 0, 0, 0) : r.adjusted(0, 0, -r.width() / 2, 0);
        const QRectF inner = r.adjusted(0, 3, -1, -3);
        return part > 0 ? inner.adjusted(0, 0, 0, -inner.height() / 2) : inner.adjusted(0, inner.height() / 2, 0, 0);
    }
    void Stop() {
        m_timer.stop();
        m_pressed = 0;
        update();
    }
    SpinPeer* m_peer;
    QBasicTimer m_timer;
    int m_pressed = 0, m_steps = 0;
};

} // namespace

QWidget* SpinPeer::MakeWidget(const CREATESTRUCT&, QWidget* parent) { return new ArrowsWidget(*this, parent); }

void SpinPeer::Created() {
    ControlPeer::Created();
    if (!(style & UDS_AUTOBUDDY) || !parent) return;
    const auto at = std::find(parent->children.begin(), parent->children.end(), this); // the one made before it comes next
    if (at != parent->children.end() && at + 1 != parent->children.end()) SetBuddy(&(*(at + 1))->Wnd());
}

void SpinPeer::SetBuddy(CWnd* edit) {
    if (auto* old = dynamic_cast<EditPeer*>(Of(buddy))) old->spin = 0;
    buddy = edit ? edit->m_hWnd : 0;
    if (auto* field = dynamic_cast<EditPeer*>(Of(buddy))) field->spin = m_handle;
}

int SpinPeer::Typed() const {
    int number = position;
    if (WindowPeer* field = Of(buddy); field && (style & UDS_SETBUDDYINT))
        if (const std::string text = Trim(field->Text()); !text.empty())
            number = ParseInt(PlainNumber(text, NumberMarks::Whole).value_or(text));
    return std::clamp(number, std::min(low, high), std::max(low, high));
}

void SpinPeer::Show(int number) {
    position = std::clamp(number, std::min(low, high), std::max(low, high));
    if (WindowPeer* field = Of(buddy); field && (style & UDS_SETBUDDYINT)) field->Wnd().SetWindowText(std::to_string(position));
}

void SpinPeer::Step(int direction) {
    if (IsBlocked()) return;
    const HWND self = m_handle;
    NMUPDOWN notice;
    notice.iPos = Typed();
    notice.iDelta = low <= high ? direction * step : -direction * step;
    LRESULT refused = 0;
    if (!Notify(UDN_DELTAPOS, notice, &refused) || refused) return;
    int64_t next = int64_t(notice.iPos) + notice.iDelta;
    const int64_t lowest = std::min(low, high), highest = std::max(low, high);
    if (next < lowest) next = style & UDS_WRAP ? highest : lowest;
    if (next > highest) next = style & UDS_WRAP ? lowest : highest;
    Show(int(next));
    if (Of(self) != this) return;
    if (auto* field = dynamic_cast<EditPeer*>(Of(buddy)); field && field->Line() && field->Line()->hasFocus()) field->Line()->selectAll();
    if (parent)
        ::SendMessage(parent->Handle(), style & UDS_HORZ ? WM_HSCROLL : WM_VSCROLL, MAKELONG(SB_THUMBPOSITION, WORD(position)),
                      LPARAM(self));
}

std::unique_ptr<WindowPeer> CSpinButtonCtrl::MakePeer(const CREATESTRUCT&) { return std::make_unique<SpinPeer>(*this); }

bool CSpinButtonCtrl::Create(DWORD style, const CRect& rect, CWnd* parent, UINT id) {
    return CWnd::Create("msctls_updown32", "", style | WS_CHILD, rect, parent, id);
}

void CSpinButtonCtrl::SetBuddy(CWnd* edit) {
    if (auto* peer = PeerOf<SpinPeer>(*this)) peer->SetBuddy(edit);
}

void CSpinButtonCtrl::SetRange(int low, int high) {
    if (auto* peer = PeerOf<SpinPeer>(*this)) peer->low = low, peer->high = high;
}
