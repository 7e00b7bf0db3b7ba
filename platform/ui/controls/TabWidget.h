// The tabs of a tab control in as many rows as its width asks for, and the card below them when there is room for one.
#pragma once
#include <QWidget>

#include <functional>
#include <vector>

class TabWidget : public QWidget {
public:
    explicit TabWidget(QWidget* parent);

    struct Tab {
        QString text;
        qintptr data = 0;
        QRect rect;
    };
    const std::vector<Tab>& Tabs() const { return m_tabs; }
    int Insert(int index, const QString& text, qintptr data);
    int Current() const { return m_current; }
    void SetCurrent(int index);
    int RowsHeight(int width) const;
    QSize sizeHint() const override;

    std::function<void(int)> onWish; // the user wants this tab; whoever listens decides

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    int LayOut(int width, std::vector<QRect>& rects) const; // the height of all rows
    void LayOut();
    int TabAt(QPoint point) const;
    int InNextRow(int step) const;
    void Point(int tab);

    std::vector<Tab> m_tabs;
    int m_current = -1, m_pointed = -1;
};
