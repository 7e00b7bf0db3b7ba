// Where the user last chose something with hand or key. What has been touched since may be what his next Delete is meant for.
#pragma once
#include "platform/ui/include/Wnd.h"

class LastTouch {
public:
    void Note();
    uint64_t Time() const { return m_time; } // of that, as TickCount64() counts
    void Stay(const CWnd& window);           // behind a press in it that chooses nothing, such as one on a scroll bar
    // Since then he has pressed or scrolled something outside the window and its frame, or his mouse has gone to what Delete would remove
    // there, or he has come back from another program or dialog.
    bool IsElsewhere(const CWnd& window, const CWnd* frame) const;

private:
    bool HasReturnedSince() const;

    uint32_t m_presses = 0, m_wheels = 0;
    CPoint m_mouse; // on the screen
    uint64_t m_time = 0;
};
