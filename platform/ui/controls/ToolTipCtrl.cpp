#include "platform/qt.h"
#include "platform/ui/controls/PeerOf.h"
#include "platform/ui/include/SmallCtrls.h"

#include <QApplication>
#include <QHelpEvent>
#include <QToolTip>

#include <algorithm>

namespace {

// Waits for the pointer to rest on one of its tools. The window itself is never seen; the toolkit shows the tip.
class TipPeer : public ControlPeer {
public:
    struct Tool {
        HWND window;
        UINT id;
        CRect area; // empty: the whole window
        std::string text;
    };

    explicit TipPeer(CWnd& wnd) : ControlPeer(wnd), m_watch(*this) {}
    QWidget* MakeWidget(const CREATESTRUCT&, QWidget* around) override {
        auto* widget = new QWidget(around);
        widget->hide();
        return widget;
    }
    void Created() override {} // nothing of it is seen: no colours to choose
    void Show(int) override {}

    Tool* Find(const CWnd* window, UINT id) {
        const auto at = std::find_if(tools.begin(), tools.end(),
                                     [&](const Tool& tool) { return window && tool.window == window->m_hWnd && tool.id == id; });
        return at == tools.end() ? nullptr : &*at;
    }
    void Watch(CWnd& window) {
        QWidget* widget = window.Peer() ? window.Peer()->Widget() : nullptr;
        if (!widget) return;
        widget->removeEventFilter(&m_watch);
        widget->installEventFilter(&m_watch);
        widget->setProperty("tipDelay", delay);
    }
    bool ShowTip(QWidget* widget, const QHelpEvent& event) {
        const WindowPeer* peer = Of(widget);
        if (!active || !peer || IsBlockedByDialog(*peer)) return false;
        CPoint at{event.globalX(), event.globalY()};
        peer->Wnd().ScreenToClient(at);
        const auto tool = std::find_if(tools.begin(), tools.end(), [&](const Tool& t) {
            return t.window == peer->Handle() && (t.area.IsRectEmpty() || t.area.PtInRect(at));
        });
        if (tool == tools.end()) return false;
        std::string text = tool->text;
        const CRect area = tool->area;
        if (text.empty()) {
            NMTTDISPINFO info;
            info.hwndFrom = m_handle;
            info.idFrom = tool->id;
            info.code = TTN_GETDISPINFO;
            const HWND self = m_handle;
            if (parent) ::SendMessage(parent->Handle(), WM_NOTIFY, info.idFrom, LPARAM(&info));
            if (Of(self) != this) return true;
            text = info.text;
        }
        if (text.empty()) return false;
        const QRect rest = area.IsRectEmpty()
                               ? widget->rect()
                               : QRect(area.left, area.top, area.Width(), area.Height()).translated(peer->ClientArea().topLeft());
        QToolTip::showText(event.globalPos(), Broken(text), widget, rest);
        return true;
    }

    std::vector<Tool> tools;
    bool active = true;
    int delay = 500, width = 0;

private:
    static bool IsBlockedByDialog(const WindowPeer& peer) {
        const CWnd* top = peer.Wnd().GetTopLevelParent();
        return top && !top->IsWindowEnabled();
    }
    // With a greatest width lines are broken between words.
    QString Broken(const std::string& text) const {
        const QString plain = ToQt(text);
        const QFontMetrics metrics(QToolTip::font());
        if (width <= 0)
            return plain.toHtmlEscaped().replace(u'\n', QLatin1String("<br>")).prepend(QLatin1String("<p style='white-space:pre'>"));
        QString lines;
        for (const QString& paragraph : plain.split(u'\n')) {
            QString line;
            for (const QString& word : paragraph.split(u' ')) {
                if (!line.isEmpty() && metrics.horizontalAdvance(line + u' ' + word) > width)
                    lines += line.toHtmlEscaped() + QLatin1String("<br>"), line.clear();
                line += (line.isEmpty() ? QString() : QStringLiteral(" ")) + word;
            }
            lines += line.toHtmlEscaped() + QLatin1String("<br>");
        }
        return QLatin1String("<p style='white-space:pre'>") + lines.chopped(4);
    }

    class Watcher : public QObject {
    public:
        explicit Watcher(TipPeer& peer) : m_peer(peer) {}
        bool eventFilter(QObject* object, QEvent* event) override {
            return event->type() == QEvent::ToolTip && m_peer.ShowTip(static_cast<QWidget*>(object), *static_cast<QHelpEvent*>(event));
        }

    private:
        TipPeer& m_peer;
    } m_watch;
};

TipPeer* TipsOf(const CToolTipCtrl& tips) { return PeerOf<TipPeer>(tips); }

} // namespace

std::unique_ptr<WindowPeer> CToolTipCtrl::MakePeer(const CREATESTRUCT&) { return std::make_unique<TipPeer>(*this); }
bool CToolTipCtrl::Create(CWnd* parent, DWORD style) { return CWnd::Create("tooltips_class32", "", style | WS_CHILD, {}, parent); }

bool CToolTipCtrl::AddTool(CWnd* window, const std::string& text, const CRect* area, UINT id) {
    TipPeer* peer = TipsOf(*this);
    if (!peer || !window || !window->m_hWnd) return false;
    DelTool(window, id);
    peer->tools.push_back({window->m_hWnd, id, area ? *area : CRect(), text});
    peer->Watch(*window);
    return true;
}

void CToolTipCtrl::DelTool(CWnd* window, UINT id) {
    if (TipPeer* peer = TipsOf(*this); peer && window)
        std::erase_if(peer->tools, [&](const TipPeer::Tool& tool) { return tool.window == window->m_hWnd && tool.id == id; });
}

void CToolTipCtrl::UpdateTipText(const std::string& text, CWnd* window, UINT id) {
    if (TipPeer::Tool* tool = TipsOf(*this) ? TipsOf(*this)->Find(window, id) : nullptr) tool->text = text;
}

void CToolTipCtrl::SetToolRect(CWnd* window, UINT id, const CRect& area) {
    if (TipPeer::Tool* tool = TipsOf(*this) ? TipsOf(*this)->Find(window, id) : nullptr) tool->area = area;
}

void CToolTipCtrl::Activate(BOOL active) {
    if (TipsOf(*this)) TipsOf(*this)->active = active;
    if (!active) Pop();
}

void CToolTipCtrl::SetDelayTime(int ms) {
    TipPeer* peer = TipsOf(*this);
    if (!peer) return;
    peer->delay = std::max(ms, 0);
    for (const TipPeer::Tool& tool : peer->tools)
        if (CWnd* window = FromWindowHandle(tool.window)) peer->Watch(*window);
}

void CToolTipCtrl::SetMaxTipWidth(int width) {
    if (TipsOf(*this)) TipsOf(*this)->width = width;
}
void CToolTipCtrl::Pop() { QToolTip::hideText(); }
