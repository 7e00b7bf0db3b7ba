#include "platform/ui/menus/MenuBar.h"

#include "platform/qt.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Wnd.h"
#include "platform/ui/input/Input.h"
#include "platform/ui/input/MenuPresses.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QPointer>
#include <QResizeEvent>
#include <QTimer>

MenuBar::MenuBar(HWND frame, QWidget* parent) : QMenuBar(parent), m_frame(frame), m_owner(std::make_shared<MenuOwner>()) {
    m_owner->window = frame;
    m_owner->opening = [this] {
        if (std::exchange(m_open, true)) return;
        CancelCapture();
        ::SendMessage(m_frame, WM_ENTERMENULOOP);
        if (auto menu = m_menu.lock()) ::SendMessage(m_frame, WM_INITMENU, WPARAM(*menu));
    };
    connect(this, &QMenuBar::triggered, this, [this](QAction* action) {
        if (UINT id = MenuWidget::IdOf(action)) ::PostMessage(m_frame, WM_COMMAND, id);
    });
}

void MenuBar::Show(CMenu* menu) {
    const auto now = menu ? menu->Self() : nullptr;
    if (m_menu.lock() != now) m_stale = true;
    m_menu = now;
    Follow();
}

void MenuBar::Follow() {
    const auto menu = m_menu.lock();
    if (menu && (*menu)->Version() != m_version) m_stale = true;
    if (m_stale && !m_open) Build();
}

void MenuBar::Build() {
    m_stale = false;
    const auto menu = m_menu.lock();
    QList<QMenu*> old;
    for (QAction* action : actions())
        if (action->menu()) old.push_back(action->menu());
    clear();
    for (QMenu* popup : old) DropClosedMenu(*popup);
    if (!menu) return;
    m_version = (*menu)->Version();
    int index = 0;
    for (const CMenu::Item& item : (*menu)->Items()) {
        QAction* action = addAction(ToQt(item.text));
        action->setData(item.id);
        action->setEnabled(!(item.flags & (MF_GRAYED | MF_DISABLED)));
        if (item.popup) {
            auto* popup = new MenuWidget(*item.popup, m_owner, index, this);
            action->setMenu(popup);
            connect(popup, &QMenu::aboutToHide, this, [this] { QTimer::singleShot(0, this, [this] { Ended(); }); });
        }
        ++index;
    }
}

// One popup hides when its neighbour opens; the menu has ended when none follows.
void MenuBar::Ended() {
    if (!m_open) return;
    for (QAction* action : actions())
        if (action->menu() && action->menu()->isVisible()) return;
    m_open = false;
    const QPointer<MenuBar> still = this;
    ::SendMessage(m_frame, WM_MENUSELECT, WPARAM(MAKELONG(0, 0xFFFF)));
    ::SendMessage(m_frame, WM_EXITMENULOOP);
    if (still) Follow();
}

// The toolkit places it only when the bar changes its size.
void MenuBar::SetCorner(QWidget* widget) {
    QWidget* old = cornerWidget();
    setCornerWidget(widget);
    if (old) old->deleteLater(); // its own press may be what we are in
    if (widget) widget->show();
    QResizeEvent resized(size(), size());
    QCoreApplication::sendEvent(this, &resized);
}

// An open menu offers the bar the keys that it doesn't know, and from there they would go on to the frame and its commands.
void MenuBar::keyPressEvent(QKeyEvent* event) {
    const bool isMenuOpen = IsMenuOpen();
    QMenuBar::keyPressEvent(event);
    if (isMenuOpen) event->accept();
}

bool MenuBar::OpenByLetter(UINT letter) {
    for (QAction* action : actions()) {
        const QString text = action->text();
        const int mark = text.indexOf(u'&');
        if (mark < 0 || mark + 1 >= text.size() || !action->isEnabled() || text[mark + 1].toLower() != QChar(letter).toLower()) continue;
        if (!action->menu())
            action->trigger();
        else
            setActiveAction(action);
        return true;
    }
    return false;
}

void MenuBar::OpenFirst() {
    if (!actions().isEmpty()) setActiveAction(actions().first());
}
