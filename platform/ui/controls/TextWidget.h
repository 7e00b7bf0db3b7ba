// A line or paragraph of text, or a picture: what stands beside fields, and what CStatic shows.
#pragma once
#include <QPixmap>
#include <QWidget>

class TextWidget : public QWidget {
public:
    explicit TextWidget(const QString& text, QWidget* parent = nullptr);
    const QString& Text() const { return m_text; }
    void SetText(const QString& text);
    void SetAlignment(Qt::Alignment alignment) {
        m_alignment = alignment;
        update();
    }
    void SetPrefix(bool prefix) {
        m_prefix = prefix;
        SetText(m_text);
    }                        // "&" underlines the next letter
    void SetWrap(int width); // 0: lines break only where the text does
    void SetPicture(const QPixmap& picture);
    void SetHeading(bool heading);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return m_wrap ? QSize(sizeHint().width(), fontMetrics().height()) : sizeHint(); }
    int heightForWidth(int width) const override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void changeEvent(QEvent* event) override;
    int Flags() const;

private:
    QString m_text;
    QPixmap m_picture;
    Qt::Alignment m_alignment = Qt::AlignLeft | Qt::AlignVCenter;
    int m_wrap = 0;
    bool m_prefix = true;
    mutable QSize m_hint;
};
