// A toolkit control behind a CWnd. Derive one for each control class, make the widget in MakeWidget and connect its signals to Notify.
// Input reaches the window as messages first; the default of such a message hands the event on to the widget.
#pragma once
#include "platform/ui/window/WindowPeer.h"

#include <functional>

class QPainter;

class ControlPeer : public WindowPeer {
public:
    using WindowPeer::WindowPeer;
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override;
    void SetFont(CFont* font) override;
    void Enabled(bool enabled) override;
    void ColorsChanged() override; // asks OnCtlColor and puts the answer into the widget's palette
    void Created() override;
    bool HasInnerWidgets() const override { return true; }

    // The control's own class hears a notice first, then the parent, unless the first answered TRUE or notices are held back. Both
    // answer false when the control is gone afterwards.
    bool Notify(int code);
    bool Notify(int code, NMHDR& notice, LRESULT* result = nullptr);
    void HoldNotices(bool hold) { m_held += hold ? 1 : -1; } // while the program itself changes the control

    // Owner-drawn items: draws with a context on a piece of the control, over what the painter shows there already.
    bool DrawItem(QPainter& painter, const QRect& area, DRAWITEMSTRUCT& item, const QColor& ownGround = {});
    bool MeasureItem(MEASUREITEMSTRUCT& item);

    virtual UINT ColorKind() const { return CTLCOLOR_EDIT; }
    virtual WindowPeer* Listener() const { return parent; } // who hears notices and chooses colours

private:
    int m_held = 0;
    bool m_colored = false;
};

// Notices of a whole dialog are held back while its values are exchanged.
void HoldNoticesOf(const CWnd& parent, bool hold);
bool AreNoticesHeld(const WindowPeer* parent);
