#include "platform/ui/controls/TabWidget.h"

#include "platform/ui/style/Style.h"

#include <QEvent>
#include <QKeyEvent>
#include <QPainter>
#include <QStyleOptionTab>

#include <algorithm>
#include <cstdlib>

constexpr int kPageHeight = 80; // asked for below the tabs when nobody says more

TabWidget::TabWidget(QWidget* parent) : QWidget(parent) {
    setFocusPolicy(Qt::TabFocus);
    setMouseTracking(true);
}

int TabWidget::Insert(int index, const QString& text, qintptr data) {
    index = std::clamp(index, 0, int(m_tabs.size()));
    m_tabs.insert(m_tabs.begin() + index, {text, data, {}});
    if (m_current < 0)
        m_current = 0;
    else if (index <= m_current)
        ++m_current;
    LayOut();
    return index;
}

void TabWidget::SetCurrent(int index) {
    m_current = index;
    update();
}

// ---- Places

int TabWidget::LayOut(int width, std::vector<QRect>& rects) const {
    QStyleOptionTab option;
    option.initFrom(this);
    const int space = style()->pixelMetric(QStyle::PM_TabBarTabHSpace, &option, this);
    int x = 0, y = 0, height = 0;
    for (const Tab& tab : m_tabs) {
        option.text = tab.text;
        const QSize text(fontMetrics().horizontalAdvance(tab.text) + space, fontMetrics().height());
        const QSize size = style()->sizeFromContents(QStyle::CT_TabBarTab, &option, text, this);
        if (x && x + size.width() > width) {
            x = 0;
            y += height;
        }
        rects.emplace_back(QPoint(x, y), size);
        x += size.width();
        height = size.height();
    }
    return y + height;
}

void TabWidget::LayOut() {
    std::vector<QRect> rects;
    LayOut(width(), rects);
    for (size_t i = 0; i < m_tabs.size(); ++i) m_tabs[i].rect = rects[i];
    updateGeometry();
    update();
}

int TabWidget::RowsHeight(int width) const {
    std::vector<QRect> rects;
    return LayOut(width, rects);
}

QSize TabWidget::sizeHint() const {
    std::vector<QRect> rects;
    const int height = LayOut(QWIDGETSIZE_MAX, rects);
    return {rects.empty() ? 0 : rects.back().right() + 1, height + kPageHeight};
}

int TabWidget::TabAt(QPoint point) const {
    const auto at = std::find_if(m_tabs.begin(), m_tabs.end(), [&](const Tab& tab) { return tab.rect.contains(point); });
    return at == m_tabs.end() ? -1 : int(at - m_tabs.begin());
}

int TabWidget::InNextRow(int step) const { // the nearest tab above or below
    const QRect here = m_tabs[size_t(m_current)].rect;
    int nearest = m_current, best = QWIDGETSIZE_MAX;
    for (size_t i = 0; i < m_tabs.size(); ++i) {
        const QRect& there = m_tabs[i].rect;
        const int distance = std::abs(there.center().x() - here.center().x());
        if (there.top() == here.top() + step * here.height() && distance < best) nearest = int(i), best = distance;
    }
    return nearest;
}

// ---- What the user does

void TabWidget::mousePressEvent(QMouseEvent* event) {
    const int tab = event->button() == Qt::LeftButton ? TabAt(event->pos()) : -1;
    if (tab >= 0 && tab != m_current && onWish) onWish(tab);
}

void TabWidget::keyPressEvent(QKeyEvent* event) {
    if (m_current < 0) return event->ignore();
    int tab = m_current;
    switch (event->key()) {
    case Qt::Key_Left: --tab; break;
    case Qt::Key_Right: ++tab; break;
    case Qt::Key_Up: tab = InNextRow(-1); break;
    case Qt::Key_Down: tab = InNextRow(1); break;
    case Qt::Key_Home: tab = 0; break;
    case Qt::Key_End: tab = int(m_tabs.size()) - 1; break;
    default: return event->ignore();
    }
    tab = std::clamp(tab, 0, int(m_tabs.size()) - 1);
    if (tab != m_current && onWish) onWish(tab);
}

void TabWidget::Point(int tab) {
    if (std::exchange(m_pointed, tab) != tab) update();
}
void TabWidget::mouseMoveEvent(QMouseEvent* event) { Point(TabAt(event->pos())); }
void TabWidget::leaveEvent(QEvent*) { Point(-1); }
void TabWidget::resizeEvent(QResizeEvent*) { LayOut(); }

bool TabWidget::event(QEvent* event) {
    if (event->type() == QEvent::FontChange) LayOut();
    return QWidget::event(event);
}

void TabWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    int bottom = 0;
    for (size_t i = 0; i < m_tabs.size(); ++i) {
        const Tab& tab = m_tabs[i];
        QStyleOptionTab option;
        option.initFrom(this);
        option.state &= ~(QStyle::State_MouseOver | QStyle::State_HasFocus);
        option.rect = tab.rect;
        option.text = QString(tab.text).replace(QLatin1String("&"), QLatin1String("&&")); // no letters to press: the page has those
        if (int(i) == m_current) option.state |= QStyle::State_Selected;
        if (int(i) == m_current && hasFocus()) option.state |= QStyle::State_HasFocus;
        if (int(i) == m_pointed) option.state |= QStyle::State_MouseOver;
        style()->drawControl(QStyle::CE_TabBarTab, &option, &painter, this);
        bottom = tab.rect.bottom() + 1;
    }
    if (bottom < height()) DrawCard(painter, rect().adjusted(0, bottom, 0, 0));
}
