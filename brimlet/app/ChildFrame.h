// The frame of a headline window or a story window. It deletes itself with its window.
#pragma once
#include "platform/ui/include/MDIFrameWnd.h"

class CChildFrame : public CMDIChildWnd {
protected:
    BOOL PreCreateWindow(CREATESTRUCT& create) override {
        if (!CMDIChildWnd::PreCreateWindow(create)) return FALSE;
        create.dwExStyle = (create.dwExStyle & ~DWORD(WS_EX_CLIENTEDGE)) | WS_EX_CONTROLPARENT;
        return TRUE;
    }
};
