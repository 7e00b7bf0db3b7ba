// The frame of a headline window or a story window. It deletes itself with its window.
#pragma once
#include "platform/ui/include/MDIFrameWnd.h"

class CChildFrame : public CMDIChildWnd {
protected:
    BOOL PreCreateWindow(CREATESTRUCT& create) override;
};
