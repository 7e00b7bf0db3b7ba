#include "platform/ui/menus/MenuWidget.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/Services.h"
#include "platform/qt.h"
#include "platform/ui/drawing/PixelImage.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/GdiObjects.h"
#include "platform/ui/include/Wnd.h"
#include "platform/ui/input/Input.h"
#include "platform/ui/input/KeysBehindMenu.h"
#include "platform/ui/input/MenuPresses.h"
#include "platform/ui/style/Colors.h"
#include "platform/ui/toolkit/PrivateCalls.h"
#include "platform/ui/window/Gallery.h"

#include <QActionGroup>
#include <QApplication>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QMenuBar>
#include <QMouseEvent>
#include <QPainter>
#include <QPointer>
#include <QScreen>
#include <QStyleOptionMenuItem>

MenuWidget::MenuWidget(CMenu& menu, std::shared_ptr<const MenuOwner> owner, int index, QWidget* parent)
    : QMenu(parent), m_menu(menu.Self()), m_owner(std::move(owner)), m_index(index) {
    setSeparatorsCollapsible(false);
    connect(this, &QMenu::aboutToShow, this, [this] { Open(); });
    m_letterWaits.setSingleShot(true);
    m_restsOnWay.setSingleShot(true);
    connect(&m_restsOnWay, &QTimer::timeout, this, [this] { RestOnWay(); });
    connect(&m_letterWaits, &QTimer::timeout, this, [this] {
        if (std::optional<QKeyEvent> alone = std::exchange(m_letter, {})) Take(&*alone);
    });
    connect(this, &QMenu::aboutToHide, this, [this] {
        m_open = false;
        m_letter.reset();
        if (!isEmpty()) gallery::Keep(*this, "menu " + FromQt(title().isEmpty() ? actions().first()->text() : title()));
    });
    connect(this, &QMenu::hovered, this, [this](QAction* action) {
        if (action->associatedWidgets().contains(this)) Hovered(action);
    });
}

void MenuWidget::Open() {
    if (m_open) return;
    m_open = true;
    m_greyChosen = false;
    const auto* above = dynamic_cast<const MenuWidget*>(parentWidget());
    m_byMouse = above ? above->m_byMouse : IsHandOnMouse();
    if (m_owner->opening) m_owner->opening();
    if (auto menu = m_menu.lock()) ::SendMessage(m_owner->window, WM_INITMENUPOPUP, WPARAM(*menu), MAKELONG(m_index, 0));
    if (auto menu = m_menu.lock())
        Fill(**menu);
    else
        clear();
}

static QString Caption(const CMenu::Item& item) {
    QString text = ToQt(item.text);
    if (!text.contains(u'\t') && !item.popup)
        if (const std::string key = AcceleratorText(item.id); !key.empty()) text += u'\t' + ToQt(key);
    return text;
}

void MenuWidget::Fill(CMenu& menu) {
    clear();
    qDeleteAll(findChildren<MenuWidget*>(QString(), Qt::FindDirectChildrenOnly));
    m_breaks.clear();
    m_barred.clear();
    m_places.clear();
    for (const CMenu::Item& item : menu.Items()) {
        const int index = actions().size();
        if (index && (item.flags & (MF_MENUBREAK | MF_MENUBARBREAK)))
            m_breaks.push_back(index), m_barred.push_back(item.flags & MF_MENUBARBREAK);
        if (item.flags & MF_SEPARATOR) {
            addSeparator();
            continue;
        }
        QAction* action = addAction(Caption(item));
        action->setData(item.id);
        action->setEnabled(!(item.flags & (MF_GRAYED | MF_DISABLED)));
        if (item.popup) action->setMenu(new MenuWidget(*item.popup, m_owner, index, this));
        if (item.flags & MF_CHECKED) {
            action->setCheckable(true);
            action->setChecked(true);
            if (item.flags & MF_RADIO) (new QActionGroup(action))->addAction(action); // shows as a dot
        }
        if (item.bitmap && item.bitmap->IsValid()) action->setIcon(QPixmap::fromImage(item.bitmap->Image()->Header().copy()));
        if (item.standard) setDefaultAction(action);
    }
}

void MenuWidget::Hovered(QAction* action) {
    const auto menu = m_menu.lock();
    const int index = actions().indexOf(action);
    if (!menu || index < 0 || index >= (*menu)->GetMenuItemCount()) return;
    const bool popup = (*menu)->GetSubMenu(index);
    const UINT flags = (*menu)->GetMenuState(UINT(index), MF_BYPOSITION) & 0xFF;
    ::SendMessage(m_owner->window, WM_MENUSELECT,
                  WPARAM(MAKELONG(popup ? UINT(index) : IdOf(action), flags | MF_HILITE | (popup ? UINT(MF_POPUP) : 0))), LPARAM(*menu));
}

// Items without an underlined letter answer to their first one, unless it is underlined in another.
QList<QAction*> MenuWidget::BeginningWith(const QString& letter) const {
    QList<QAction*> found;
    for (QAction* action : actions()) {
        const QKeySequence underlined = QKeySequence::mnemonic(action->text());
        if (underlined == QKeySequence(Qt::ALT | Qt::Key(letter[0].toUpper().unicode()))) return {};
        if (underlined.isEmpty() && action->isEnabled() && action->text().startsWith(letter, Qt::CaseInsensitive)) found.push_back(action);
    }
    return found;
}

bool MenuWidget::IsForGrey(const QString& letter) const {
    const QKeySequence key(Qt::ALT | Qt::Key(letter[0].toUpper().unicode()));
    bool isGrey = false;
    for (const QAction* action : actions()) {
        const QKeySequence underlined = QKeySequence::mnemonic(action->text());
        if (underlined != key && !(underlined.isEmpty() && action->text().startsWith(letter, Qt::CaseInsensitive))) continue;
        if (action->isEnabled()) return false;
        isGrey = true;
    }
    return isGrey;
}

// Nothing opens or closes while the mouse is on its way to the open sub-menu, whichever items lie between. A hand doesn't go quite
// straight.
bool MenuWidget::LeadsToOpenMenu(QPoint mouse) const {
    constexpr int kAstray = 8;
    const QMenu* open = activeAction() ? activeAction()->menu() : nullptr;
    if (!open || !open->isVisible() || !rect().contains(mouse) || actionAt(mouse) == activeAction()) return false;
    const QRect there(mapFromGlobal(open->pos()), open->size());
    const int edge = there.center().x() > rect().center().x() ? there.left() : there.right();
    const QPoint astray(0, kAstray);
    const QPolygon way({m_setOut - astray, QPoint(edge, there.top()) - astray, QPoint(edge, there.bottom()) + astray, m_setOut + astray});
    return way.containsPoint(mouse, Qt::OddEvenFill);
}

void MenuWidget::mouseMoveEvent(QMouseEvent* event) {
    constexpr int kRestMs = 250;
    if (LeadsToOpenMenu(event->pos())) return m_restsOnWay.start(kRestMs);
    m_restsOnWay.stop();
    m_setOut = event->pos();
    QMenu::mouseMoveEvent(event);
}

void MenuWidget::RestOnWay() {
    m_setOut = mapFromGlobal(QCursor::pos());
    if (QApplication::widgetAt(QCursor::pos()) != this) return; // it has arrived
    QMouseEvent rest(QEvent::MouseMove, m_setOut, QCursor::pos(), Qt::NoButton, QGuiApplication::mouseButtons(), Qt::NoModifier);
    QMenu::mouseMoveEvent(&rest);
}

// Where another sub-menu stood until now, a click may still be meant for that.
void MenuWidget::mouseReleaseEvent(QMouseEvent* event) {
    const uint64_t click = std::exchange(m_pressed, {}).value_or(TickCount64());
    const bool isUnseen = m_tookPlace && click < *m_tookPlace + kQuickestHand;
    if (!isUnseen || !rect().contains(event->pos())) QMenu::mouseReleaseEvent(event); // those of the menu above come here first
}

void MenuWidget::mousePressEvent(QMouseEvent* event) {
    m_pressed = ClickTime();
    m_letter.reset();
    const QAction* action = actionAt(event->pos());
    m_greyChosen = action && !action->isEnabled();
    QMenu::mousePressEvent(event);
}

// Who goes on typing in a menu that the mouse has opened means a symbol, not the items that begin with its letters. So the first one waits.
void MenuWidget::keyPressEvent(QKeyEvent* event) {
    constexpr int kNextLetterMs = 400;
    if (event->key() == Qt::Key_Shift) return QMenu::keyPressEvent(event);
    const bool isCommand = event->modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier);
    const QChar letter = event->text().isEmpty() || isCommand ? QChar() : event->text()[0];
    const std::optional<QKeyEvent> first = std::exchange(m_letter, {});
    if (first && (letter.isPrint() || letter == u'\r')) return TypeBehind({*first, *event});
    if (!m_byMouse || m_greyChosen || !letter.isPrint() || letter.isSpace()) return Take(event);
    m_letter = *event;
    m_letterWaits.start(kNextLetterMs);
}

// Closes the menu; the keys go where they would have gone without it.
void MenuWidget::TypeBehind(std::initializer_list<QKeyEvent> keys) {
    while (QWidget* popup = QApplication::activePopupWidget()) popup->close();
    for (QKeyEvent key : keys)
        if (QWidget* target = QApplication::focusWidget()) QCoreApplication::sendEvent(target, &key);
}

// The only item that begins with the letter is chosen at once; of several, each press marks the next.
void MenuWidget::Take(QKeyEvent* event) {
    constexpr int kGoingOn[] = {Qt::Key_Up, Qt::Key_Down, Qt::Key_Left, Qt::Key_Right, Qt::Key_Home, Qt::Key_End, Qt::Key_Escape};
    m_greyChosen &= !std::ranges::count(kGoingOn, event->key());
    const bool letter = event->text().size() == 1 && event->text()[0].isLetterOrNumber() && !(event->modifiers() & ~Qt::ShiftModifier);
    m_greyChosen |= letter && IsForGrey(event->text());
    if (m_greyChosen) { // what he types was meant for that, up to Enter
        if (!event->text().isEmpty()) MessageBeep();
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
            while (QWidget* popup = QApplication::activePopupWidget()) popup->close();
        return;
    }
    const QList<QAction*> items = letter ? BeginningWith(event->text()) : QList<QAction*>();
    if (items.isEmpty()) {
        const QPointer<QMenuBar> bar = qobject_cast<QMenuBar*>(parentWidget());
        QMenu::keyPressEvent(event);
        // Who gives up a menu goes on where he was; the bar would take what he types next.
        QKeyEvent leave(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
        if (bar && event->key() == Qt::Key_Escape) QCoreApplication::sendEvent(bar, &leave);
        return;
    }
    setActiveAction(items[(items.indexOf(activeAction()) + 1) % items.size()]);
    if (items.size() > 1) return;
    QKeyEvent choose(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
    QMenu::keyPressEvent(&choose);
}

// A menu of the bar stays below it; only from the lower half of the screen it may open upward.
int MenuWidget::Room() const {
    const QScreen* screen = QGuiApplication::screenAt(QCursor::pos());
    const QRect area = (screen ? screen : QGuiApplication::primaryScreen())->availableGeometry();
    const auto* bar = qobject_cast<const QMenuBar*>(parentWidget());
    return bar ? std::max(area.bottom() - bar->mapToGlobal(bar->rect().bottomLeft()).y(), area.height() / 2) : area.height();
}

// The toolkit has one column, or as many as the height of the screen asks for. Here the items themselves begin columns too.
QSize MenuWidget::ArrangeColumns() const {
    const QList<QAction*> items = actions();
    const int frame = style()->pixelMetric(QStyle::PM_MenuPanelWidth, nullptr, this),
              margin = style()->pixelMetric(QStyle::PM_MenuVMargin, nullptr, this);
    const int lowest = Room() - 2 * (frame + margin);
    const QFontMetrics metrics(font());
    m_places.resize(items.size());
    int left = frame, top = 0, height = 0, width = 0, first = 0;
    const auto endColumn = [&](int end) {
        for (int i = first; i < end; ++i) m_places[i].setWidth(width);
        first = end;
        left += width;
        top = width = 0;
    };
    for (int i = 0; i < items.size(); ++i) {
        QStyleOptionMenuItem option;
        initStyleOption(&option, items[i]);
        const QStringList parts = option.text.split(u'\t');
        const QSize text(metrics.size(Qt::TextSingleLine | Qt::TextShowMnemonic, parts[0]).width()
                             + (parts.size() > 1 ? metrics.horizontalAdvance(parts[1]) : 0),
                         metrics.height());
        const QSize size = style()->sizeFromContents(QStyle::CT_MenuItem, &option, items[i]->isSeparator() ? QSize(2, 2) : text, this);
        if (i > first && (top + size.height() > lowest || std::find(m_breaks.begin(), m_breaks.end(), i) != m_breaks.end())) endColumn(i);
        m_places[i] = QRect(left, frame + margin + top, 0, size.height());
        top += size.height();
        width = std::max(width, size.width());
        height = std::max(height, top);
    }
    endColumn(items.size());
    return {left + frame, height + 2 * (frame + margin)};
}

QSize MenuWidget::sizeHint() const {
    const QSize own = QMenu::sizeHint();
    if (m_breaks.empty() && own.height() < Room()) return own;
    const QSize size = ArrangeColumns();
    toolkit::PlaceMenuItems(*this, m_places);
    return size;
}

// The toolkit has just placed them its own way again.
void MenuWidget::showEvent(QShowEvent* event) {
    if (auto* above = dynamic_cast<MenuWidget*>(parentWidget())) {
        m_tookPlace = above->m_lastOpen && above->m_lastOpen != this ? std::optional(TickCount64()) : std::nullopt;
        above->m_lastOpen = this;
    }
    if (!m_places.isEmpty()) toolkit::PlaceMenuItems(*this, m_places);
    QMenu::showEvent(event);
}

void MenuWidget::paintEvent(QPaintEvent* event) {
    if (!m_places.isEmpty()) toolkit::PlaceMenuItems(*this, m_places);
    QMenu::paintEvent(event);
    QPainter painter(this);
    for (size_t i = 0; i < m_breaks.size(); ++i)
        if (m_barred[i] && m_breaks[i] < m_places.size())
            painter.fillRect(m_places[m_breaks[i]].left(), 8, 1, height() - 16, Colors().line);
}

int CMenu::TrackPopupMenu(UINT flags, int x, int y, CWnd* owner) {
    if (!owner || !owner->m_hWnd) return 0;
    const HWND window = owner->m_hWnd;
    CancelCapture();
    const KeysAwaitCommand keys;
    auto told = std::make_shared<MenuOwner>();
    told->window = window;
    ::SendMessage(window, WM_ENTERMENULOOP, TRUE);
    ::SendMessage(window, WM_INITMENU, WPARAM(this));
    QPointer<MenuWidget> widget = new MenuWidget(*this, told, 0, nullptr); // may go with the program inside its loop
    widget->Open();
    const QSize size = widget->sizeHint();
    if (flags & TPM_RIGHTALIGN)
        x -= size.width();
    else if (flags & TPM_CENTERALIGN)
        x -= size.width() / 2;
    if (flags & TPM_BOTTOMALIGN) y -= size.height();
    const UINT chosen = widget->isEmpty() ? 0 : MenuWidget::IdOf(widget->exec(QPoint(x, y)));
    if (widget) DropClosedMenu(*widget);
    ::SendMessage(window, WM_MENUSELECT, WPARAM(MAKELONG(0, 0xFFFF)));
    ::SendMessage(window, WM_EXITMENULOOP, TRUE);
    if (flags & TPM_RETURNCMD) return int(chosen);
    if (chosen) ::PostMessage(window, WM_COMMAND, chosen);
    return TRUE;
}
