#include "platform/ui/dialogs/OwnerBlock.h"

#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/dialogs/DialogEngine.h"
#include "platform/ui/dialogs/DialogKeys.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/input/ClickSeries.h"
#include "platform/ui/input/Focus.h"
#include "platform/ui/toolkit/Desktop.h"
#include "platform/ui/window/KeylessWindow.h"
#include "platform/ui/window/WindowPeer.h"

#include <QApplication>
#include <QDialog>
#include <QEvent>
#include <QTimer>
#include <QWindow>

#include <algorithm>
#include <ranges>

static std::vector<OwnerBlock*> s_blocks; // the newest last

OwnerBlock::OwnerBlock(CWnd* owner, QWidget* dialog, bool getsKeysBack, bool isLookedUp)
    : m_dialog(dialog), m_getsKeysBack(getsKeysBack), m_isLookedUp(isLookedUp) {
    QWidget* before = NextWithKeys();
    for (CWnd* wnd = owner; wnd; wnd = wnd->GetOwner()) {
        Block(*wnd);
        for (QWidget* top : QApplication::topLevelWidgets()) // a floating bar gives the commands of its frame
            if (WindowPeer* bar = WindowPeer::Of(top); bar && bar->exStyle & WS_EX_TOOLWINDOW && bar->owner == wnd->m_hWnd)
                Block(bar->Wnd());
    }
    ReturnTo(before);
    qApp->installEventFilter(this);
    s_blocks.push_back(this);
    constexpr int kLookMs = 250;
    if (!m_blocked.empty()) startTimer(kLookMs);

    dialog->winId(); // its window, which else is made as it shows
    // A question that the toolkit runs over a dialog of its own keeps the keys from every window that doesn't belong to it.
    if (const QWidget* question = QApplication::activeModalWidget(); question && !qobject_cast<QDialog*>(dialog))
        dialog->windowHandle()->setTransientParent(question->windowHandle());
    desktop::MarkAsDialog(*dialog->windowHandle());
    connect(dialog->windowHandle(), &QWindow::visibleChanged, this, [this, dialog](bool visible) {
        if (visible && !m_blocked.empty()) // the desktop hears of it only now
            QTimer::singleShot(0, dialog->windowHandle(), [window = dialog->windowHandle()] { desktop::TellModal(*window); });
        if (visible || !dialog->isHidden()) return; // the toolkit takes it off the screen for a moment when it is moved and grows
        if (qobject_cast<QDialog*>(dialog)) Lift(); // its caller goes on only after any newer dialog
        GiveKeysBack(*dialog);
    });
}

void OwnerBlock::ReturnTo(QWidget* before) {
    const auto isIt = [=](const OwnerBlock* other) { return other->m_dialog == before && !other->m_getsKeysBack; };
    const auto passedOver = m_blocked.empty() && !m_isLookedUp ? std::ranges::find_if(s_blocks, isIt) : s_blocks.end();
    m_before = before && passedOver != s_blocks.end() ? (*passedOver)->m_before.data() : before;
}

void OwnerBlock::Block(CWnd& wnd) {
    if (!wnd.IsWindowEnabled() && !NewestOver(wnd.m_hWnd)) return;
    m_blocked.push_back(wnd.m_hWnd);
    wnd.EnableWindow(FALSE);
}

// A toolkit dialog over another is that one's child, and blocks nothing by itself.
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
        if (CWnd* wnd = CWnd::FromWindowHandle(window); wnd && !NewestOver(window)) wnd->EnableWindow(TRUE);
}

OwnerBlock* OwnerBlock::NewestOver(HWND window) {
    const auto blocks = std::views::reverse(s_blocks);
    const auto newest = std::ranges::find_if(blocks, [&](const OwnerBlock* block) { return std::ranges::count(block->m_blocked, window); });
    return newest == blocks.end() ? nullptr : *newest;
}

CWnd* OwnerBlock::DialogOver(const CWnd& blocked) {
    for (const OwnerBlock* block : std::views::reverse(s_blocks))
        if (WindowPeer* peer = WindowPeer::Of(block->m_dialog);
            std::ranges::count(block->m_blocked, blocked.m_hWnd) && dynamic_cast<DialogPeer*>(peer) && peer->visible)
            return &peer->Wnd();
    return nullptr;
}

// The window itself, unless a dialog blocks it.
QWidget& OwnerBlock::Front(QWidget& window) {
    const WindowPeer* peer = WindowPeer::Of(&window);
    const OwnerBlock* over = peer ? NewestOver(peer->Handle()) : nullptr;
    QWidget& front = over && over->m_dialog ? *over->m_dialog : window;
    auto* toolkit = qobject_cast<QDialog*>(&front);
    return toolkit ? Topmost(*toolkit) : front;
}

// Who opens something in a blocked window takes the number that he has left in the dialog for entered. The next one doesn't join it.
void OwnerBlock::NoteClick(QWidget& window, bool isDouble) {
    QWidget& front = Front(window);
    if (&front == &window) return KeepInSight(window);
    WindowPeer* field = isDouble ? WindowPeer::Of(front.focusWidget()) : nullptr;
    if (field && IsNumber(field->Wnd().GetWindowText())) FocusByKey(field->Wnd());
    MessageBeep();
}

// While a dialog opens, the desktop still gives the keys to the window below. They are meant for the dialog already.
bool OwnerBlock::PassKeyOn(QWidget& widget, QEvent& event) {
    QWidget& dialog = Front(*widget.window());
    if (&dialog == widget.window() || !dialog.isVisible()) return false;
    QWidget* field = dialog.focusWidget();
    QCoreApplication::sendEvent(field ? field : &dialog, &event);
    event.accept(); // else the windows around the one below are asked, too
    return true;
}

// After the click or whatever else has raised another window.
static void BringForward(QWidget& dialog) {
    QTimer::singleShot(0, &dialog, [&dialog] {
        if (dialog.isMinimized()) dialog.showNormal();
        dialog.raise();
    });
}

// Itself, or a message of it.
static bool IsOver(const QWidget* window, const QWidget* below) {
    while (window && window != below) window = window->parentWidget();
    return window;
}

bool OwnerBlock::eventFilter(QObject* object, QEvent* event) {
    if (!object->isWidgetType()) return false;
    auto* widget = static_cast<QWidget*>(object);
    if (event->type() == QEvent::WindowActivate && widget == m_dialog && m_blocked.empty() && !IsOver(LastWithKeys(), widget))
        ReturnTo(LastWithKeys());
    if (s_blocks.empty() || s_blocks.back() != this) return false; // the newest sees to all
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease) return PassKeyOn(*widget, *event);
    const bool isDouble = event->type() == QEvent::MouseButtonDblClick;
    if (isDouble || event->type() == QEvent::MouseButtonPress) NoteClick(*widget->window(), isDouble);
    if (event->type() != QEvent::WindowActivate || !widget->isWindow()) return false;
    if (&Front(*widget) == widget) return KeepInSight(*widget), false;
    QTimer::singleShot(0, widget, [widget] {
        QWidget& dialog = Front(*widget);
        if (&dialog == widget || !dialog.isVisible()) return;
        BringForward(dialog);
        dialog.activateWindow();
    });
    return false;
}

// The newest that blocks anything. The main window would seem dead if one that stays usable hid it.
QWidget* OwnerBlock::Question() {
    const auto blocks = std::views::reverse(s_blocks);
    const auto newest = std::ranges::find_if(blocks, [](const OwnerBlock* block) { return !block->m_blocked.empty(); });
    return newest != blocks.end() && (*newest)->m_dialog && (*newest)->m_dialog->isVisible() ? (*newest)->m_dialog.data() : nullptr;
}

void OwnerBlock::KeepInSight(const QWidget& raised) {
    QWidget* question = Question();
    if (!question || IsOver(&raised, question)) return; // he has opened it from there, as its help
    const auto area = [](const QRect& rect) { return rect.width() * rect.height(); };
    const QRect place = question->frameGeometry();
    if (area(place & raised.frameGeometry()) > area(place) / 2) BringForward(*question);
}

// A click on its title may raise a window that leaves the keys where they are. Nothing tells of that. One above all others makes way by
// itself, and comes back when he has gone to another program: for some moments the toolkit still takes this one for active.
void OwnerBlock::timerEvent(QTimerEvent*) {
    if (QGuiApplication::applicationState() != Qt::ApplicationActive) return;
    for (QWidget* top : QApplication::topLevelWidgets())
        if (top->isVisible() && LeavesKeys(*top) && !(top->windowFlags() & Qt::WindowStaysOnTopHint) && &Front(*top) == top)
            KeepInSight(*top);
}

void OwnerBlock::GiveKeysBack(const QWidget& dialog) {
    for (OwnerBlock* newer : s_blocks)
        if (newer->m_before == &dialog) newer->m_before = m_before;
    const QWidget* now = NextWithKeys();
    const bool isInFront = QGuiApplication::applicationState() == Qt::ApplicationActive; // else the user is in another program
    if (!isInFront || !m_before || !m_before->isVisible()) return;
    if (now && now != &dialog && now != m_before) return; // he has gone on to another window
    QWidget& next = Front(*m_before);
    if (&next == &dialog || !next.isVisible()) return;
    if (m_blocked.empty()) next.raise(); // he may have come to the dialog from another program, which lies over this window
    GiveKeys(next);
    NoteKeysTaker(next);
}

CWnd* DefaultDialogOwner() {
    CWnd* main = AfxGetMainWnd();
    CWnd* active = CWnd::GetActiveWindow();
    // The desktop may have activated one that leaves the keys, while the question is that of a dialog in which he works.
    if (active && main && !main->IsWindowEnabled() && LeavesKeys(*active->Peer()->Widget()->window())) active = nullptr;
    for (CWnd* wnd = active; wnd; wnd = wnd->GetOwner())
        if (wnd == main || !main) return active;
    // No other window of ours is in front, as behind a question that has just been answered.
    CWnd* over = main ? OwnerBlock::DialogOver(*main) : nullptr;
    return over ? over : main;
}
