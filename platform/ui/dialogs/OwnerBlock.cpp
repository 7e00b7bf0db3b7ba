#include "platform/ui/dialogs/OwnerBlock.h"

#include "platform/ui/dialogs/DialogEngine.h"
#include "platform/ui/include/WinApp.h"

#include <QApplication>
#include <QDialog>
#include <QEvent>
#include <QTimer>
#include <QWindow>

#include <algorithm>

static std::vector<OwnerBlock*> s_blocks; // the newest last

OwnerBlock::OwnerBlock(CWnd* owner, QWidget* dialog) : m_dialog(dialog) {
    for (CWnd* wnd = owner; wnd; wnd = wnd->GetOwner()) {
        Block(*wnd);
        for (QWidget* top : QApplication::topLevelWidgets()) // a floating bar gives the commands of its frame
            if (WindowPeer* bar = WindowPeer::Of(top); bar && bar->exStyle & WS_EX_TOOLWINDOW && bar->owner == wnd->m_hWnd)
                Block(bar->Wnd());
    }
    qApp->installEventFilter(this);
    s_blocks.push_back(this);
}

void OwnerBlock::Block(CWnd& wnd) {
    if (!wnd.IsWindowEnabled()) return;
    m_blocked.push_back(wnd.m_hWnd);
    wnd.EnableWindow(FALSE);
}

// A toolkit dialog over another is that one's child, and has no block of its own.
static QDialog& Topmost(QDialog& dialog) {
    for (QDialog* over : dialog.findChildren<QDialog*>(QString(), Qt::FindDirectChildrenOnly))
        if (over->isVisible()) return Topmost(*over);
    return dialog;
}

bool CancelTopDialog() {
    if (s_blocks.empty()) return false;
    QWidget* top = s_blocks.back()->Dialog();
    if (const WindowPeer* peer = WindowPeer::Of(top); peer && peer->Widget() == top)
        ::PostMessage(peer->Handle(), WM_CLOSE);
    else if (auto* dialog = qobject_cast<QDialog*>(top))
        Topmost(*dialog).reject();
    return true;
}

void OwnerBlock::Lift() {
    std::erase(s_blocks, this);
    for (HWND window : std::exchange(m_blocked, {}))
        if (CWnd* wnd = CWnd::FromWindowHandle(window)) wnd->EnableWindow(TRUE);
}

bool OwnerBlock::Blocks(HWND window) const { return std::ranges::count(m_blocked, window); }

// The dialog itself, or the last of those that were opened over it: only that one takes keys.
QWidget* OwnerBlock::Front() const {
    const WindowPeer* peer = WindowPeer::Of(m_dialog);
    const auto over = std::ranges::find_if(s_blocks, [&](const OwnerBlock* block) { return peer && block->Blocks(peer->Handle()); });
    if (over != s_blocks.end()) return (*over)->Front();
    auto* dialog = qobject_cast<QDialog*>(m_dialog.data());
    return dialog ? &Topmost(*dialog) : m_dialog.data();
}

// While a dialog opens, the desktop still gives the keys to the window below. They are meant for the dialog already.
bool OwnerBlock::PassKeyOn(const QWidget& widget, QEvent& event) const {
    const WindowPeer* below = WindowPeer::Of(widget.window());
    QWidget* dialog = below && Blocks(below->Handle()) ? Front() : nullptr;
    if (!dialog || !dialog->isVisible()) return false;
    QWidget* field = dialog->focusWidget();
    QCoreApplication::sendEvent(field ? field : dialog, &event);
    event.accept(); // else the windows around the one below are asked, too
    return true;
}

bool OwnerBlock::eventFilter(QObject* object, QEvent* event) {
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease)
        return object->isWidgetType() && PassKeyOn(*static_cast<QWidget*>(object), *event);
    if (event->type() != QEvent::WindowActivate || m_blocked.empty() || !object->isWidgetType()) return false;
    const WindowPeer* peer = WindowPeer::Of(static_cast<QWidget*>(object));
    const bool blocked = peer && peer->Widget() == object && Blocks(peer->Handle()), covered = object == m_dialog && object != Front();
    if (!blocked && !covered) return false;
    QTimer::singleShot(0, this, [this] {
        QWidget* dialog = m_blocked.empty() ? nullptr : Front();
        if (!dialog || !dialog->isVisible()) return;
        dialog->raise();
        dialog->activateWindow();
    });
    return false;
}

// The window that the keys are on their way to. A second question often follows the first before the desktop tells that they are there.
static QPointer<QWidget> s_keysAwaited;

static QWidget* WindowWithKeys() { return s_keysAwaited ? s_keysAwaited.data() : QApplication::activeWindow(); }

KeysBack::KeysBack(QWidget& dialog) : m_before(WindowWithKeys()) {
    static const auto s_arrival = QObject::connect(qApp, &QGuiApplication::focusWindowChanged, [](const QWindow* window) {
        if (window && window->isVisible()) s_keysAwaited.clear();
    });
    dialog.winId(); // its window, which else is made as it shows
    QObject::connect(dialog.windowHandle(), &QWindow::visibleChanged, this, [this, &dialog](bool visible) {
        if (!visible) Give(dialog);
    });
}

void KeysBack::Give(const QWidget& dialog) {
    const QWidget* now = WindowWithKeys();
    const bool isInFront = QGuiApplication::applicationState() == Qt::ApplicationActive; // else the user is in another program
    if (!isInFront || !m_before || !m_before->isVisible()) return;
    if (now && now != &dialog && now != m_before) return; // he has gone on to another window
    m_before->activateWindow();
    s_keysAwaited = m_before;
}

CWnd* DefaultDialogOwner() {
    CWnd* main = AfxGetMainWnd();
    CWnd* active = CWnd::GetActiveWindow();
    for (CWnd* wnd = active; wnd; wnd = wnd->GetOwner())
        if (wnd == main || !main) return active;
    // No window of ours is in front: the one that blocks the main window, else itself.
    CWnd* top = main;
    for (bool deeper = top && !top->IsWindowEnabled(); std::exchange(deeper, false);)
        for (QWidget* widget : QApplication::topLevelWidgets())
            if (WindowPeer* peer = WindowPeer::Of(widget);
                peer && dynamic_cast<DialogPeer*>(peer) && peer->visible && peer->owner == top->m_hWnd) {
                top = &peer->Wnd();
                deeper = !top->IsWindowEnabled();
                break;
            }
    return top;
}
