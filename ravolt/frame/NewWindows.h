// The commands that open a new window, and those that open a page about the symbol in the expression bar.
#pragma once
#include "platform/core/include/Geometry.h"
#include "ravolt/frame/FramePart.h"

bool OpensNewWindow(UINT command);

class NewWindows : public FramePart {
public:
    explicit NewWindows(CMainFrame& frame);

private:
    void OnNewWindow(UINT id);
    void OnUpdateNewWindow(CCmdUI& ui); // while data are ready and the kind can be opened
    void OnResearch(UINT id);
};

// With Ctrl held, the window that is opened within its scope gets the size of the one that was on top.
class CViewSizeCloner {
public:
    CViewSizeCloner();
    ~CViewSizeCloner();
    CViewSizeCloner(const CViewSizeCloner&) = delete;
    CViewSizeCloner& operator=(const CViewSizeCloner&) = delete;

private:
    bool m_armed = false;
    CSize m_size;
};
