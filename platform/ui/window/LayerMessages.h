// The numbers by which the layer's own windows and controls talk to each other.
#pragma once
#include "platform/core/include/Types.h"

enum LayerMessage : UINT {
    EM_SETSEL = 0xB1,
    SBM_SETSCROLLINFO = 0xE9, // lParam: a SCROLLINFO, as in the next
    SBM_GETSCROLLINFO = 0xEA,
    BM_GETCHECK = 0xF0,
    BM_SETCHECK = 0xF1,
    BM_GETSTATE = 0xF2,
    BM_SETSTATE = 0xF3,
    BM_SETSTYLE = 0xF4,
    BM_CLICK = 0xF5,
    WM_QUERYCENTERWND = 875 // answers the window over which dialogs are centred
};

// The wParam of WM_SYSCOMMAND.
enum SystemCommand : UINT { SC_MINIMIZE = 0xF020, SC_MAXIMIZE = 0xF030, SC_CLOSE = 0xF060, SC_RESTORE = 0xF120 };
