#include "platform/ui/dialogs/DlgColumns.h"

#include "platform/ui/controls/GroupBox.h"
#include "platform/ui/include/Wnd.h"
#include "platform/ui/style/Colors.h"

#include <QGridLayout>
#include <QScrollArea>

#include <algorithm>
#include <numeric>

constexpr int kGroupGap = 12, kButtonGap = 8, kKindGap = 10, kCloseWidth = 84, kButtonsBelow = 14, kWidestCard = 480;

int DlgColumns::ColumnHeight(int column) const {
    int height = -kGroupGap;
    for (const Group& group : m_groups)
        if (group.column == column && !group.box->isHidden()) height += group.size.height() + kGroupGap;
    return std::max(height, 0);
}

// Cuts the row of groups into columns so that the tallest is as low as possible.
static std::vector<int> Cut(const std::vector<int>& heights, int columns) {
    const auto fill = [&](int limit, std::vector<int>* out) {
        int column = 0, height = 0;
        for (int group : heights) {
            if (height && height + kGroupGap + group > limit) ++column, height = 0;
            height += (height ? kGroupGap : 0) + group;
            if (out) out->push_back(column);
        }
        return column < columns;
    };
    int low = heights.empty() ? 0 : *std::max_element(heights.begin(), heights.end());
    int high = std::accumulate(heights.begin(), heights.end(), int(heights.size()) * kGroupGap);
    while (low < high) {
        const int middle = (low + high) / 2;
        if (fill(middle, nullptr))
            high = middle;
        else
            low = middle + 1;
    }
    std::vector<int> cut;
    fill(low, &cut);
    return cut;
}

void DlgColumns::ChooseColumns() {
    const CRect screen = GetMonitorRect(GetCursorPos());
    const int room =
        screen.Width() - 2 * look::kDialogMargin - (m_host->isWindow() ? 0 : m_host->x()); // a sheet's list is left of its pages
    const int most = screen.Height() * 8 / 10;
    std::vector<int> heights;
    int widest = 1;
    for (Group& group : m_groups) {
        heights.push_back(group.size.height());
        widest = std::max(widest, group.size.width());
    }
    if (std::any_of(m_groups.begin(), m_groups.end(), [](const Group& group) { return group.startsColumn; })) {
        std::vector<int> widths(1);
        for (Group& group : m_groups) {
            if (group.startsColumn && &group != &m_groups.front()) widths.push_back(0);
            group.column = int(widths.size()) - 1;
            widths.back() = std::max(widths.back(), group.size.width());
        }
        if (std::accumulate(widths.begin(), widths.end(), int(widths.size() - 1) * look::kColumnGap) <= room) return;
    }
    const int fits = std::max(1, room / (widest + look::kColumnGap));
    for (int columns = 1;; ++columns) {
        const std::vector<int> cut = Cut(heights, columns);
        int tallest = 0;
        for (size_t i = 0; i < cut.size(); ++i) m_groups[i].column = cut[i];
        for (int column = 0; column < columns; ++column) tallest = std::max(tallest, ColumnHeight(column));
        if (tallest <= std::min(470 + 70 * columns, most) || columns >= fits || columns >= int(m_groups.size())) return;
    }
}

int DlgColumns::ButtonRowWidth() const {
    int width = 0;
    bool closes = false, others = false;
    for (const Button& button : m_buttons) {
        if (button.widget->isHidden()) continue;
        (button.closes ? closes : others) = true;
        width += std::max(button.widget->sizeHint().width(), button.closes ? kCloseWidth : 0) + kButtonGap;
    }
    return width - kButtonGap + (closes && others ? 2 * kKindGap : 0);
}

QSize DlgColumns::ContentSize() const {
    int width = 0, height = 0;
    for (size_t column = 0; column < m_widths.size(); ++column) {
        width += m_widths[column] + (column ? look::kColumnGap : 0);
        height = std::max(height, ColumnHeight(int(column)));
    }
    return {std::max(width, m_placed.right() + 1 - look::kDialogMargin), std::max(height, m_placed.bottom() + 1 - look::kDialogMargin)};
}

QSize DlgColumns::Measure() {
    const auto measure = [this] {
        for (Group& group : m_groups) {
            if (QLayout* layout = group.box->Body()->layout()) layout->invalidate();
            group.size = group.box->isHidden() ? QSize(0, 0) : group.box->sizeHint();
        }
    };
    measure();
    ChooseColumns();
    // Fields of one column stand in one line.
    const int columns = m_groups.empty() ? 0 : m_groups.back().column + 1;
    std::vector<int> labels(size_t(columns), 0);
    for (const Group& group : m_groups) labels[size_t(group.column)] = std::max(labels[size_t(group.column)], group.labels);
    for (const Group& group : m_groups)
        if (auto* grid = qobject_cast<QGridLayout*>(group.box->Body()->layout()); grid && group.labels)
            grid->setColumnMinimumWidth(0, labels[size_t(group.column)]);
    measure();
    m_widths.assign(size_t(columns), 0);
    for (const Group& group : m_groups) m_widths[size_t(group.column)] = std::max(m_widths[size_t(group.column)], group.size.width());
    while (m_widths.size() > 1 && !m_widths.back()) m_widths.pop_back(); // a folded column leaves no gap

    for (Group& group : m_groups)
        if (!group.box->isHidden()) group.size.setHeight(group.box->HeightFor(m_widths[size_t(group.column)]));

    QSize content = ContentSize();
    const bool any = std::any_of(m_buttons.begin(), m_buttons.end(), [](const Button& button) { return !button.widget->isHidden(); });
    const int row = any ? ButtonRowWidth() : 0;
    m_right = any && (m_side == Side::Right || (m_side == Side::Auto && row > content.width() && !content.isEmpty()));
    QSize size = content;
    if (m_right) {
        m_buttonWidth = kCloseWidth;
        int height = -kButtonGap;
        for (const Button& button : m_buttons) {
            if (button.widget->isHidden()) continue;
            m_buttonWidth = std::max(m_buttonWidth, button.widget->sizeHint().width());
            height += look::kButtonHeight + kButtonGap;
        }
        size = {content.width() + look::kColumnGap + m_buttonWidth, std::max(content.height(), height + kKindGap)};
    } else if (any) {
        size = {std::max(content.width(), row), content.height() + (content.isEmpty() ? 0 : kButtonsBelow) + look::kButtonHeight};
    }
    const CRect screen = GetMonitorRect(GetCursorPos());
    const int most = screen.Height() * 9 / 10 - 2 * look::kDialogMargin;
    m_scrolls = size.height() > most && screen.Height() > 0 && m_placed.isNull();
    if (m_scrolls) size = {size.width() + GetSystemMetrics(SM_CXVSCROLL) + 4, most};
    return size + QSize(2 * look::kDialogMargin, 2 * look::kDialogMargin);
}

void DlgColumns::Arrange(QSize client, bool scrolls) {
    QRect area = QRect(QPoint(), client).adjusted(look::kDialogMargin, look::kDialogMargin, -look::kDialogMargin, -look::kDialogMargin);
    if (m_right) {
        const int left = area.right() + 1 - m_buttonWidth;
        int y = area.top();
        const Button* last = nullptr;
        for (const Button& button : m_buttons) {
            if (button.widget->isHidden()) continue;
            if (last && last->closes && !button.closes) y += kKindGap;
            button.widget->setGeometry(left, y, m_buttonWidth, look::kButtonHeight);
            y += look::kButtonHeight + kButtonGap;
            last = &button;
        }
        area.setRight(left - look::kColumnGap - 1);
    } else if (!m_buttons.empty()) {
        const int y = area.bottom() + 1 - look::kButtonHeight;
        int left = area.left(), right = area.right() + 1;
        for (const Button& button : m_buttons) {
            if (button.closes || button.widget->isHidden()) continue;
            const int width = button.widget->sizeHint().width();
            button.widget->setGeometry(left, y, width, look::kButtonHeight);
            left += width + kButtonGap;
        }
        for (auto button = m_buttons.rbegin(); button != m_buttons.rend(); ++button) {
            if (!button->closes || button->widget->isHidden()) continue;
            const int width = std::max(button->widget->sizeHint().width(), kCloseWidth);
            button->widget->setGeometry(right - width, y, width, look::kButtonHeight);
            right -= width + kButtonGap;
        }
        area.setBottom(y - kButtonsBelow - 1);
    }
    if (m_groups.empty()) return;

    QPoint origin = area.topLeft();
    QSize room = area.size();
    if (scrolls && m_placed.isNull() && area.height() < ContentSize().height()) m_scrolls = true;
    if (m_scrolls && !m_scroll) {
        m_scroll = new QScrollArea(m_host);
        m_scroll->setFrameShape(QFrame::NoFrame);
        m_scroll->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        m_scroll->viewport()->setAutoFillBackground(false);
        auto* inside = new QWidget;
        m_scroll->setWidget(inside);
        inside->setAutoFillBackground(false);
        for (const Group& group : m_groups) {
            const bool hidden = group.box->isHidden();
            group.box->setParent(inside);
            group.box->setVisible(!hidden);
        }
        m_scroll->show();
        m_scroll->lower();
    }
    if (m_scroll) {
        m_scroll->setGeometry(area);
        room = {area.width() - GetSystemMetrics(SM_CXVSCROLL) - 4, std::max(area.height(), ContentSize().height())};
        m_scroll->widget()->resize(room);
        origin = {0, 0};
    }

    // What the window has beyond its natural size goes to lists and long texts. Other fields are easier to read in a narrow card.
    const int columns = int(m_widths.size());
    const int spare = std::max(0, room.width() - std::accumulate(m_widths.begin(), m_widths.end(), (columns - 1) * look::kColumnGap));
    std::vector<bool> wide(size_t(columns), false);
    for (const Group& group : m_groups)
        if (group.grows) wide[size_t(group.column)] = true;
    const auto takers = int(std::count(wide.begin(), wide.end(), true));
    int x = origin.x();
    for (int column = 0; column < columns; ++column) {
        int width = m_widths[size_t(column)];
        if (takers && wide[size_t(column)])
            width += spare / takers;
        else if (!takers && column == columns - 1)
            width = std::max(width, std::min(width + spare, kWidestCard));
        int growing = 0;
        for (const Group& group : m_groups) growing += group.column == column && group.grows;
        const int extra = growing ? std::max(0, room.height() - ColumnHeight(column)) / growing : 0;
        int y = origin.y();
        for (const Group& group : m_groups) {
            if (group.column != column || group.box->isHidden()) continue;
            const int height = group.size.height() + (group.grows ? extra : 0);
            group.box->setGeometry(x, y, width, height);
            y += height + kGroupGap;
        }
        x += width + look::kColumnGap;
    }
}
