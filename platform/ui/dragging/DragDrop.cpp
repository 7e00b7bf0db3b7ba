#include "platform/ui/include/DragDrop.h"

#include "platform/core/include/MsgWnd.h"
#include "platform/qt.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Document.h"
#include "platform/ui/include/MDIFrameWnd.h"
#include "platform/ui/input/Input.h"
#include "platform/ui/window/WindowPeer.h"

#include <QApplication>
#include <QDrag>
#include <QDropEvent>
#include <QMimeData>
#include <QMouseEvent>
#include <QTimer>
#include <QWindow>

#include <map>

namespace {

Qt::DropAction ToAction(DROPEFFECT effect) {
    if (effect & DROPEFFECT_COPY) return Qt::CopyAction;
    if (effect & DROPEFFECT_MOVE) return Qt::MoveAction;
    return effect & DROPEFFECT_LINK ? Qt::LinkAction : Qt::IgnoreAction;
}

// Hears the toolkit's drags over a view's widget.
class DropFilter : public QObject {
public:
    explicit DropFilter(HWND window) : m_window(window) {}
    bool eventFilter(QObject*, QEvent* event) override {
        auto* view = dynamic_cast<CView*>(CWnd::FromWindowHandle(m_window));
        if (!view) return false;
        switch (event->type()) {
        case QEvent::DragEnter:
        case QEvent::DragMove: {
            auto* drag = static_cast<QDragMoveEvent*>(event);
            CDataObject data = DataOf(*drag);
            const CPoint point{drag->pos().x(), drag->pos().y()};
            m_effect = event->type() == QEvent::DragEnter ? view->OnDragEnter(data, MouseFlags(), point)
                                                          : view->OnDragOver(data, MouseFlags(), point);
            drag->setDropAction(ToAction(m_effect));
            // An entering drag is always accepted: the toolkit would else send no moves.
            drag->setAccepted(m_effect != DROPEFFECT_NONE || event->type() == QEvent::DragEnter);
            return true;
        }
        case QEvent::DragLeave: view->OnDragLeave(); return true;
        case QEvent::Drop: {
            auto* drop = static_cast<QDropEvent*>(event);
            CDataObject data = DataOf(*drop);
            const bool taken = m_effect != DROPEFFECT_NONE && view->OnDrop(data, m_effect, {drop->pos().x(), drop->pos().y()});
            drop->setAccepted(taken);
            // Whoever drops something into a window goes on working there.
            const CWnd* window = taken ? CWnd::FromWindowHandle(m_window) : nullptr;
            if (auto* child = window ? dynamic_cast<CMDIChildWnd*>(window->GetParentFrame()) : nullptr) child->MDIActivate();
            return true;
        }
        default: return false;
        }
    }

private:
    static CDataObject DataOf(const QDropEvent& event) {
        CDataObject data;
        if (event.mimeData()->hasText()) data.SetData(CF_TEXT, FromQt(event.mimeData()->text()));
        return data;
    }
    const HWND m_window;
    DROPEFFECT m_effect = DROPEFFECT_NONE;
};

std::map<HWND, std::unique_ptr<DropFilter>>& Filters() {
    static std::map<HWND, std::unique_ptr<DropFilter>> filters;
    return filters;
}

// After one quick flick the mouse already rests, and the button may be up. The toolkit's drag would wait for the next move and release.
void TellWhereMouseIs(QDrag& drag, QWindow& window) {
    QTimer::singleShot(0, &drag, [&window, at = QCursor::pos(), buttons = QApplication::mouseButtons()] {
        for (const QEvent::Type type : {QEvent::MouseMove, QEvent::MouseButtonRelease}) {
            if (type == QEvent::MouseButtonRelease && buttons) return;
            QMouseEvent event(type, window.mapFromGlobal(at), at, type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton, buttons,
                              QApplication::keyboardModifiers());
            QCoreApplication::sendEvent(&window, &event);
        }
    });
}

} // namespace

bool COleDropTarget::Register(CWnd* window) {
    if (!window || !window->m_hWnd) return false;
    Revoke();
    m_window = window->m_hWnd;
    auto filter = std::make_unique<DropFilter>(m_window);
    window->Peer()->Widget()->setAcceptDrops(true);
    window->Peer()->Widget()->installEventFilter(filter.get());
    Filters()[m_window] = std::move(filter);
    return true;
}

void COleDropTarget::Revoke() {
    if (m_window) Filters().erase(m_window);
    m_window = 0;
}

DROPEFFECT DoDragDrop(const std::string& text, CWnd* source) {
    // A click alone is no drag: wait until the mouse has moved or is let go.
    const QPoint start{PressPlace().x, PressPlace().y};
    const auto moved = [&] { return (QCursor::pos() - start).manhattanLength() >= QApplication::startDragDistance(); };
    while (!moved()) {
        if (QApplication::mouseButtons() == Qt::NoButton) return DROPEFFECT_NONE;
        PumpFor(10);
    }
    CancelCapture();
    QWidget* widget = source && source->m_hWnd ? source->Peer()->Widget() : QApplication::activeWindow();
    if (!widget) return DROPEFFECT_NONE;
    auto* drag = new QDrag(widget); // the toolkit deletes it
    auto* data = new QMimeData;
    data->setText(ToQt(text));
    drag->setMimeData(data);
    if (QWindow* window = widget->window()->windowHandle()) TellWhereMouseIs(*drag, *window);
    switch (drag->exec(Qt::CopyAction | Qt::MoveAction | Qt::LinkAction, Qt::CopyAction)) {
    case Qt::CopyAction: return DROPEFFECT_COPY;
    case Qt::MoveAction: return DROPEFFECT_MOVE;
    case Qt::LinkAction: return DROPEFFECT_LINK;
    default: return DROPEFFECT_NONE;
    }
}
