#include "brimlet/app/ChildFrame.h"

BOOL CChildFrame::PreCreateWindow(CREATESTRUCT& create) {
    if (!CMDIChildWnd::PreCreateWindow(create)) return FALSE;
    create.dwExStyle = (create.dwExStyle & ~DWORD(WS_EX_CLIENTEDGE)) | WS_EX_CONTROLPARENT;
    const CWnd* area = FromWindowHandle(create.hwndParent);
    if (!area) return TRUE;
    const CSize room = area->GetClientRect().Size();
    if (area->GetChildren().empty()) { // nothing else wants to be seen
        create.x = create.y = 0;
        create.cx = room.cx;
        create.cy = room.cy;
    } else { // the usual height would leave a story only a few lines
        create.cy = std::max(create.cy, std::min(room.cy * 5 / 6, room.cy - create.y));
    }
    return TRUE;
}
