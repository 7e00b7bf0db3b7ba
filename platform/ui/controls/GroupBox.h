// A bold heading over a card. What belongs to the group stands in the card.
#pragma once
#include "platform/ui/style/CardWidget.h"

class TextWidget;

class GroupBox : public QWidget {
public:
    GroupBox(const QString& heading, bool framed, QWidget* parent);
    QWidget* Body() const { return m_body; }
    void SetHeading(const QString& heading);
    bool HasHeading() const;
    int HeadingHeight() const; // where the card begins
    QSize sizeHint() const override;
    int HeightFor(int width) const; // texts may need fewer lines in a wide one

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    TextWidget* m_heading;
    QWidget* m_body;
};
