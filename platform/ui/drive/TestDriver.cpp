#include "platform/ui/include/TestDriver.h"

#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Text.h"
#include "platform/qt.h"
#include "platform/ui/dialogs/MessageBoxes.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/ListBox.h"
#include "platform/ui/include/Menu.h"
#include "platform/ui/include/PropertySheet.h"
#include "platform/ui/include/SmallCtrls.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/menus/MenuTables.h"
#include "platform/ui/menus/MenuWidget.h"
#include "platform/ui/window/Gallery.h"
#include "platform/ui/window/WindowPeer.h"

#include <QAbstractButton>
#include <QApplication>
#include <QKeyEvent>
#include <QKeySequence>
#include <QMessageBox>

#include <deque>
#include <set>

namespace drive {
namespace {

std::vector<QWidget*> TopWidgets() { // the active one first
    std::vector<QWidget*> widgets;
    if (QWidget* active = QApplication::activeWindow(); active && active->isVisible()) widgets.push_back(active);
    for (QWidget* widget : QApplication::topLevelWidgets())
        if (widget->isVisible() && (widgets.empty() || widget != widgets.front())) widgets.push_back(widget);
    return widgets;
}

std::string NameOf(const CWnd& window) { // what Find knows it by
    const auto* dialog = dynamic_cast<const CDialog*>(&window);
    return dialog && dialog->Number() ? std::to_string(dialog->Number()) : window.GetClassName();
}

template <class F> bool Walk(WindowPeer& peer, F visit) { // true: found
    if (!peer.IsShown()) return false;
    if (visit(peer)) return true;
    for (WindowPeer* child : std::vector<WindowPeer*>(peer.children))
        if (Walk(*child, visit)) return true;
    return false;
}
template <class F> void WalkAll(F visit) {
    for (QWidget* widget : TopWidgets())
        if (WindowPeer* peer = WindowPeer::Of(widget); peer && peer->Widget() == widget && Walk(*peer, visit)) return;
}

std::string StateOf(const WindowPeer& peer) {
    std::string state = peer.Widget()->isEnabled() ? "" : "disabled ";
    if (!peer.IsShown()) state += "hidden ";
    if (const auto* button = qobject_cast<const QAbstractButton*>(peer.Widget()); button && button->isChecked()) state += "checked ";
    return Trim(state);
}

std::string MenuState(const CMenu::Item& item) {
    return std::string(item.flags & (MF_GRAYED | MF_DISABLED) ? "disabled" : "enabled") + (item.flags & MF_CHECKED ? " checked" : "");
}
void ListItems(const CMenu& menu, const std::string& indent, std::vector<std::string>& lines) {
    for (const CMenu::Item& item : menu.Items()) {
        if (item.popup) {
            lines.push_back(indent + item.text);
            ListItems(*item.popup, indent + "  ", lines);
        } else if (!(item.flags & MF_SEPARATOR)) {
            lines.push_back(Format("%s%d\t%s\t%s", indent, item.id, item.text, MenuState(item)));
        }
    }
}

CWnd* MainWindow() { return AfxGetApp() ? AfxGetApp()->m_pMainWnd : nullptr; }

// As if the user opened one popup after the other: a frame also adds and takes out items then.
void UpdatePopups(CMenu& menu, CWnd& window, int index = 0) {
    if (window.AsFrameWnd())
        window.SendMessage(WM_INITMENUPOPUP, WPARAM(&menu), MAKELONG(index, 0));
    else
        UpdateMenu(menu, window);
    for (int i = 0; i < menu.GetMenuItemCount(); ++i)
        if (CMenu* popup = menu.GetSubMenu(i)) UpdatePopups(*popup, window, i);
}

// The bars of a program share most of their popups; each is kept once.
void KeepPopups(const CMenu& menu, const std::string& name, std::set<std::vector<std::string>>& kept) {
    for (const CMenu::Item& item : menu.Items()) {
        if (!item.popup) continue;
        std::vector<std::string> lines;
        ListItems(*item.popup, "", lines);
        if (!kept.insert(lines).second) continue;
        MenuWidget widget(*item.popup, std::make_shared<MenuOwner>(), 0, nullptr);
        widget.Open();
        widget.resize(widget.sizeHint());
        gallery::Keep(widget, name + " " + item.text);
        KeepPopups(*item.popup, name + " " + item.text, kept);
    }
}

// The toolkit widget under a point of a window, and the point in it.
QWidget* WidgetAt(CWnd& window, CPoint client, QPoint& at, QPoint& global) {
    CPoint screen = client;
    window.ClientToScreen(screen);
    global = {screen.x, screen.y};
    QWidget* around = window.Peer()->Widget();
    QWidget* widget = around->childAt(around->mapFromGlobal(global));
    if (!widget) widget = around;
    at = widget->mapFromGlobal(global);
    return widget;
}

void SendMouse(CWnd& window, CPoint client, QEvent::Type type, Qt::MouseButton button) {
    static ulong time = 1000;
    QPoint at, global;
    QWidget* widget = WidgetAt(window, client, at, global);
    static Qt::MouseButtons held;
    if (type == QEvent::MouseButtonRelease)
        held &= ~Qt::MouseButtons(button);
    else if (type != QEvent::MouseMove)
        held |= button;
    QMouseEvent event(type, at, global, type == QEvent::MouseMove ? Qt::NoButton : button, held, QApplication::keyboardModifiers());
    event.setTimestamp(time += type == QEvent::MouseButtonRelease ? 1000 : 1); // two clicks are no double click
    QCoreApplication::sendEvent(widget, &event);
}

std::deque<std::pair<int, std::string*>> s_boxAnswers;

} // namespace

std::vector<std::string> Windows() {
    std::vector<std::string> lines;
    for (QWidget* widget : TopWidgets())
        if (const auto* box = qobject_cast<QMessageBox*>(widget)) lines.push_back("0\tmessage box\t\t" + FromQt(box->text()));
    WalkAll([&](WindowPeer& peer) {
        const CWnd& window = peer.Wnd();
        if (!peer.parent || (peer.style & WS_CAPTION) == WS_CAPTION)
            lines.push_back(Format("%u\t%s\t%s\t%s", peer.Handle(), peer.windowClass, NameOf(window), window.GetWindowText()));
        return false;
    });
    return lines;
}

bool AnswerBox(const std::string& text, int answer) {
    for (const QWidget* widget : TopWidgets()) {
        const auto* box = qobject_cast<const QMessageBox*>(widget);
        if (!box || !FromQt(box->text()).starts_with(text)) continue;
        for (QAbstractButton* button : box->buttons())
            if (button->property(kAnswerProperty) == answer) return button->click(), true;
    }
    return false;
}

std::vector<std::string> Controls(HWND window) {
    std::vector<std::string> lines;
    WindowPeer* around = WindowPeer::Of(window);
    if (around)
        Walk(*around, [&](WindowPeer& peer) {
            if (&peer != around)
                lines.push_back(Format("%u\t%s\t%s\t%s", peer.id, peer.windowClass, peer.Wnd().GetWindowText(), StateOf(peer)));
            return false;
        });
    return lines;
}

CWnd* Find(const std::string& classOrDialogNumber) {
    CWnd* found = nullptr;
    WalkAll([&](WindowPeer& peer) {
        CWnd& window = peer.Wnd();
        if (NameOf(window) != classOrDialogNumber && std::to_string(peer.Handle()) != classOrDialogNumber) return false;
        found = &window;
        return true;
    });
    return found;
}

std::string Get(CWnd& window, UINT control) {
    const CWnd* found = control ? window.GetDescendantWindow(control) : &window;
    return found ? found->GetWindowText() : "";
}

bool Set(CWnd& window, UINT control, const std::string& text) {
    CWnd* found = window.GetDescendantWindow(control);
    if (!found || !found->IsWindowEnabled()) return false;
    found->SetFocus();
    found->SetWindowText(text);
    return true;
}

bool Click(CWnd& window, UINT control) {
    CWnd* found = window.GetDescendantWindow(control);
    if (!found || !found->IsWindowEnabled()) return false;
    const CRect rect = found->GetClientRect();
    // Check boxes answer clicks on their mark and text only.
    Mouse(*found, "click", {std::min(rect.Width() / 2, 12), rect.Height() / 2});
    return true;
}

template <class List> static int FindItem(const List& list, const std::string& item) {
    return item.starts_with('#') ? ParseInt(item.substr(1)) : list.FindStringExact(-1, item);
}

static bool SelectTab(CTabCtrl& tabs, const std::string& item) {
    int index = item.starts_with('#') ? ParseInt(item.substr(1)) : tabs.GetItemCount() - 1;
    if (!item.starts_with('#'))
        while (index >= 0 && tabs.GetItemText(index) != item) --index;
    CRect rect;
    if (!tabs.GetItemRect(index, rect)) return false;
    Mouse(tabs, "click", rect.CenterPoint()); // so that the page may refuse
    return true;
}

bool Select(CWnd& window, UINT control, const std::string& item) {
    CWnd* found = window.GetDescendantWindow(control);
    if (!found || !found->IsWindowEnabled()) return false;
    if (auto* tabs = dynamic_cast<CTabCtrl*>(found)) return SelectTab(*tabs, item);
    int code = LBN_SELCHANGE;
    if (auto* combo = dynamic_cast<CComboBox*>(found)) {
        const int index = FindItem(*combo, item);
        if (index < 0 || index >= combo->GetCount()) return false;
        combo->SetCurSel(index);
        code = CBN_SELCHANGE;
    } else if (auto* list = dynamic_cast<CListBox*>(found)) {
        const int index = FindItem(*list, item);
        if (index < 0 || index >= list->GetCount()) return false;
        list->SetCurSel(index);
    } else {
        return false;
    }
    found->GetParent()->SendMessage(WM_COMMAND, MAKELONG(control, WORD(code)), LPARAM(found->m_hWnd));
    return true;
}

void Key(const std::string& keys) {
    QWidget* target = QApplication::focusWidget();
    if (const std::vector<QWidget*> windows = TopWidgets(); !target && !windows.empty()) { // not active yet
        target = windows.front()->focusWidget();
        if (!target) target = windows.front();
    }
    const QKeySequence sequence(ToQt(keys));
    if (!target || sequence.isEmpty()) return;
    const int code = sequence[0];
    const Qt::KeyboardModifiers modifiers(code & int(Qt::KeyboardModifierMask));
    const int key = code & ~int(Qt::KeyboardModifierMask);
    const bool letter = keys.size() == 1 && !(modifiers & Qt::ControlModifier);
    const auto post = [&](QEvent::Type type, int which, const QString& text = {}) {
        QCoreApplication::postEvent(target, new QKeyEvent(type, which, modifiers, text));
    };
    const auto hold = [&](QEvent::Type type) { // windows also ask which keys are down
        if (modifiers & Qt::ControlModifier) post(type, Qt::Key_Control);
        if (modifiers & Qt::ShiftModifier) post(type, Qt::Key_Shift);
    };
    hold(QEvent::KeyPress);
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) post(type, key, letter ? ToQt(keys) : QString());
    hold(QEvent::KeyRelease);
}

void Mouse(CWnd& window, const std::string& action, CPoint client, UINT) {
    const auto send = [&](QEvent::Type type, Qt::MouseButton button) {
        if (window.m_hWnd) SendMouse(window, client, type, button);
    };
    if (action.starts_with("wheel")) {
        QPoint at, global;
        QWidget* widget = WidgetAt(window, client, at, global);
        QWheelEvent event(at, global, {}, {0, ParseInt(Trim(action.substr(5)))}, {}, QApplication::keyboardModifiers(), Qt::NoScrollPhase,
                          false);
        QCoreApplication::sendEvent(widget, &event);
        return;
    }
    const Qt::MouseButton button = action == "right" ? Qt::RightButton : Qt::LeftButton;
    send(QEvent::MouseMove, Qt::NoButton);
    if (action == "move") return;
    if (action != "release") send(QEvent::MouseButtonPress, button);
    if (action == "press") return;
    send(QEvent::MouseButtonRelease, button);
    if (action != "double") return;
    send(QEvent::MouseButtonDblClick, button);
    send(QEvent::MouseButtonRelease, button);
}

void Command(UINT id) {
    if (CWnd* window = MainWindow()) window->PostMessage(WM_COMMAND, id);
}

std::vector<std::string> Menu(UINT resource) {
    std::vector<std::string> lines;
    CMenu menu;
    if (!menu.LoadMenu(resource)) return lines;
    if (CWnd* window = MainWindow()) UpdatePopups(menu, *window);
    ListItems(menu, "", lines);
    return lines;
}

std::string Update(UINT command) {
    CMenu menu;
    menu.CreateMenu();
    menu.AppendMenu(0, command, "x");
    if (CWnd* window = MainWindow()) UpdateMenu(menu, *window);
    return MenuState(menu.Items()[0]);
}

bool Picture(const std::string& file, CWnd* window) {
    if (!window) window = MainWindow();
    return window && window->m_hWnd && window->Peer()->Widget()->grab().save(ToQt(file));
}

void KeepMenus() {
    std::set<std::vector<std::string>> kept;
    for (const UINT resource : MenuResources()) {
        CMenu menu;
        menu.LoadMenu(resource);
        if (CWnd* window = MainWindow()) UpdatePopups(menu, *window);
        KeepPopups(menu, Format("menu %u", resource), kept);
    }
}

bool CloseDialog() {
    for (QWidget* widget : TopWidgets()) {
        if (auto* common = qobject_cast<QDialog*>(widget)) {
            common->reject();
            return true;
        }
        WindowPeer* peer = WindowPeer::Of(widget);
        auto* dialog = peer ? dynamic_cast<CDialog*>(&peer->Wnd()) : nullptr;
        if (!dialog || !dialog->IsWindowEnabled()) continue;
        if (auto* sheet = dynamic_cast<CPropertySheet*>(dialog))
            for (int page = 0; page < sheet->GetPageCount(); ++page) sheet->SetActivePage(page);
        dialog->SendMessage(WM_CLOSE);
        return true;
    }
    return false;
}

bool Wait(const std::string& classOrDialogNumber, DWORD ms) {
    return PumpFor(ms, [&] { return Find(classOrDialogNumber) != nullptr; });
}

COLORREF Pixel(CWnd& window, CPoint client) {
    const QRgb color = window.Peer()->Widget()->grab({client.x, client.y, 1, 1}).toImage().pixel(0, 0);
    return COLORREF(qRed(color) | qGreen(color) << 8 | qBlue(color) << 16);
}

void OnNextDialog(UINT number, std::function<void(CDialog&)> action) {
    constexpr UINT kLookMs = 10;
    auto timer = std::make_shared<UINT>(0);
    *timer = SetThreadTimer(kLookMs, [timer, number, action = std::move(action)] {
        auto* dialog = dynamic_cast<CDialog*>(Find(std::to_string(number)));
        if (!dialog) return;
        const auto run = action; // the timer takes the function along
        KillThreadTimer(*timer);
        run(*dialog);
    });
}

void OnNextMessageBox(int answer, std::string* text) {
    s_boxAnswers.emplace_back(answer, text);
    SetMessageBoxHook([](const std::string& shown, UINT, int& given) {
        if (s_boxAnswers.empty()) return false;
        const auto [next, place] = s_boxAnswers.front();
        s_boxAnswers.pop_front();
        given = next;
        if (place) *place = shown;
        return true;
    });
}

} // namespace drive
