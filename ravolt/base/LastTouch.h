// Where the user last chose something with hand or key. What has been touched since may be what his next Delete is meant for.
#pragma once
#include "platform/ui/include/Wnd.h"

class LastTouch {
public:
    void Note();
    // Since then he has pressed something outside the window and its frame, or his mouse has gone to what Delete would remove there.
    bool IsElsewhere(const CWnd& window, const CWnd* frame) const;

private:
    CPoint m_press, m_mouse; // on the screen
};
