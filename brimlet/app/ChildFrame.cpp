#include "brimlet/app/ChildFrame.h"

BOOL CChildFrame::PreCreateWindow(CREATESTRUCT& create) {
    if (!CMDIChildWnd::PreCreateWindow(create)) return FALSE;
    create.dwExStyle = (create.dwExStyle & ~DWORD(WS_EX_CLIENTEDGE)) | WS_EX_CONTROLPARENT;
    if (const CWnd* area = FromWindowHandle(create.hwndParent)) { // the usual height would leave a story only a few lines
        const int room = area->GetClientRect().Height();
        create.cy = std::max(create.cy, std::min(room * 5 / 6, room - create.y));
    }
    return TRUE;
}
