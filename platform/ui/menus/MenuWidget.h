// A menu on the screen, made from its model each time it opens. Its owner is told first and may still change the model.
#pragma once
#include "platform/ui/include/Menu.h"

#include <QKeyEvent>
#include <QMenu>
#include <QPointer>
#include <QTimer>

#include <optional>

// Who hears of an open menu. Shared by the menu and its sub-menus.
struct MenuOwner {
    HWND window = 0;
    std::function<void()> opening; // before the first popup shows
};

class MenuWidget : public QMenu {
public:
    MenuWidget(CMenu& menu, std::shared_ptr<const MenuOwner> owner, int index, QWidget* parent);
    QSize sizeHint() const override;
    void Open(); // tells the owner and fills the menu; by itself when it is about to show

    static UINT IdOf(const QAction* action) { return action ? action->data().toUInt() : 0; }

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void Fill(CMenu& menu);
    int Room() const; // the height that it may take
    QSize ArrangeColumns() const;
    void Hovered(QAction* action);
    void Take(QKeyEvent* event);
    static void TypeBehind(std::initializer_list<QKeyEvent> keys);
    QList<QAction*> BeginningWith(const QString& letter) const;
    bool IsForGrey(const QString& letter) const; // and for no other item
    bool LeadsToOpenMenu(QPoint mouse) const;
    void RestOnWay();

    std::weak_ptr<CMenu*> m_menu;
    std::shared_ptr<const MenuOwner> m_owner;
    int m_index;                     // within the menu above
    std::vector<int> m_breaks;       // items that begin a column
    std::vector<bool> m_barred;      // with a line before it
    mutable QVector<QRect> m_places; // of the items, when there are columns
    bool m_open = false;
    bool m_byMouse = false;            // opened
    std::optional<QKeyEvent> m_letter; // may begin a symbol
    QTimer m_letterWaits;
    bool m_greyChosen = false; // by a click or its letter, and no arrow was pressed since
    QPoint m_setOut;           // the mouse's last place that wasn't on its way to the open sub-menu
    QTimer m_restsOnWay;
    QPointer<MenuWidget> m_lastOpen;     // of its sub-menus
    std::optional<uint64_t> m_tookPlace; // of another sub-menu, as TickCount64() counts
    std::optional<uint64_t> m_pressed;   // by the mouse that hasn't been let go
};
