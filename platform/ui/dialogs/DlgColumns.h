// Where the groups and buttons of a dialog stand: groups below each other in as few columns as look good, buttons below or at the right.
#pragma once
#include <QSize>
#include <QWidget>

#include <vector>

class GroupBox;
class QScrollArea;

class DlgColumns {
public:
    struct Group {
        GroupBox* box;
        int labels = 0; // width of its widest label
        bool startsColumn = false, grows = false;
        int column = 0;
        QSize size;
    };
    enum class Side { Auto, Bottom, Right };

    void SetHost(QWidget* host) { m_host = host; }
    void Add(const Group& group) { m_groups.push_back(group); }
    void AddButton(QWidget* button, bool closes) { m_buttons.push_back({button, closes}); }
    void AddPlaced(const QRect& rect) { m_placed |= rect; }
    void SetSide(Side side) { m_side = side; }

    QSize Measure(); // chooses the columns; the natural size of the client area
    void Arrange(QSize client, bool scrolls);

private:
    struct Button {
        QWidget* widget;
        bool closes; // OK and Cancel stand together
    };
    void ChooseColumns();
    int ColumnHeight(int column) const;
    int ButtonRowWidth() const;
    QSize ContentSize() const;

    QWidget* m_host = nullptr;
    QScrollArea* m_scroll = nullptr;
    std::vector<Group> m_groups;
    std::vector<Button> m_buttons;
    std::vector<int> m_widths; // of the columns
    QRect m_placed;
    Side m_side = Side::Auto;
    bool m_right = false, m_scrolls = false;
    int m_buttonWidth = 0; // in a column
};
