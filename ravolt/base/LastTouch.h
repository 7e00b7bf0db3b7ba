// Where the user last chose something with hand or key. What has been touched since may be what his next Delete is meant for.
#pragma once
#include "platform/ui/include/Wnd.h"
#include "ravolt/base/Doubt.h"

class LastTouch {
public:
    void Note();
    uint64_t Time() const { return m_time; }   // of that, as TickCount64() counts
    void Stay(const CWnd& window);             // behind a press in it that chooses nothing, such as one on a scroll bar
    uint32_t PressesSince() const;             // of the mouse, on the whole screen
    bool HasReturnedSince() const;             // from another program
    bool HasNoticeSince() const;               // such as a fired alert's, which leaves the keys where they were
    bool PointsPast(const CWnd& window) const; // he has moved the mouse onto a dialog, say, where Delete would clear a marked text
    // Whether the key that is handled is meant for this window, whose frame belongs to it
    Doubt DoubtOfKey(const CWnd& window, const CWnd* frame) const;

private:
    bool HasMouseMoved() const;

    uint32_t m_presses = 0, m_wheels = 0;
    CPoint m_mouse; // on the screen
    uint64_t m_time = 0;
};
