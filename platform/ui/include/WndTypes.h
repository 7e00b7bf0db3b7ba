// Style bits, codes and records that windows exchange. The numbers are the usual ones, since settings and messages carry them.
#pragma once
#include "platform/core/include/Geometry.h"

#include <string>

// Style bits of a window and of its kind of control are put together everywhere.
#pragma GCC diagnostic ignored "-Wdeprecated-enum-enum-conversion"

class CBrush;
class CDC;

// clang-format off
enum WindowStyle : DWORD {
    WS_POPUP = 0x80000000, WS_CHILD = 0x40000000, WS_MINIMIZE = 0x20000000, WS_VISIBLE = 0x10000000, WS_DISABLED = 0x08000000,
    WS_CLIPSIBLINGS = 0x04000000, WS_CLIPCHILDREN = 0x02000000, WS_MAXIMIZE = 0x01000000, WS_CAPTION = 0x00C00000,
    WS_BORDER = 0x00800000, WS_DLGFRAME = 0x00400000, WS_VSCROLL = 0x00200000, WS_HSCROLL = 0x00100000, WS_SYSMENU = 0x00080000,
    WS_THICKFRAME = 0x00040000, WS_GROUP = 0x00020000, WS_TABSTOP = 0x00010000, WS_MINIMIZEBOX = 0x00020000,
    WS_MAXIMIZEBOX = 0x00010000, WS_OVERLAPPEDWINDOW = 0x00CF0000
};
enum ExtendedStyle : DWORD {
    WS_EX_TOPMOST = 8, WS_EX_TRANSPARENT = 0x20, WS_EX_TOOLWINDOW = 0x80, WS_EX_CLIENTEDGE = 0x200, WS_EX_CONTROLPARENT = 0x10000
};
enum ShowCode { SW_HIDE = 0, SW_SHOWNORMAL = 1, SW_SHOWMINIMIZED = 2, SW_SHOWMAXIMIZED = 3, SW_SHOW = 5, SW_MINIMIZE = 6, SW_SHOWNA = 8, SW_RESTORE = 9 };
enum WindowPosFlag : UINT {
    SWP_NOSIZE = 1, SWP_NOMOVE = 2, SWP_NOZORDER = 4, SWP_NOREDRAW = 8, SWP_NOACTIVATE = 16, SWP_FRAMECHANGED = 32, SWP_SHOWWINDOW = 64,
    SWP_HIDEWINDOW = 128
};
enum WindowRelation { GW_HWNDNEXT = 2, GW_HWNDPREV = 3, GW_OWNER = 4, GW_CHILD = 5 };
enum MouseFlag : UINT { MK_LBUTTON = 1, MK_RBUTTON = 2, MK_SHIFT = 4, MK_CONTROL = 8, MK_MBUTTON = 16 };
enum HitCode {
    HTNOWHERE = 0, HTCLIENT = 1, HTCAPTION = 2, HTSYSMENU = 3, HTMENU = 5, HTHSCROLL = 6, HTVSCROLL = 7, HTMINBUTTON = 8, HTMAXBUTTON = 9,
    HTLEFT = 10, HTRIGHT = 11, HTTOP = 12, HTTOPLEFT = 13, HTTOPRIGHT = 14, HTBOTTOM = 15, HTBOTTOMLEFT = 16, HTBOTTOMRIGHT = 17,
    HTBORDER = 18, HTCLOSE = 20
};
enum ScrollCode {
    SB_LINEUP = 0, SB_LINEDOWN = 1, SB_PAGEUP = 2, SB_PAGEDOWN = 3, SB_THUMBPOSITION = 4, SB_THUMBTRACK = 5, SB_TOP = 6, SB_BOTTOM = 7,
    SB_ENDSCROLL = 8
};
// clang-format on
enum ScrollBarKind { SB_HORZ = 0, SB_VERT = 1, SB_CTL = 2 };
enum SizeKind { SIZE_RESTORED = 0, SIZE_MINIMIZED = 1, SIZE_MAXIMIZED = 2 };
enum ActivateKind { WA_INACTIVE = 0, WA_ACTIVE = 1, WA_CLICKACTIVE = 2 };
enum MouseActivateAnswer { MA_ACTIVATE = 1, MA_ACTIVATEANDEAT = 2, MA_NOACTIVATE = 3, MA_NOACTIVATEANDEAT = 4 };
// clang-format off
enum VirtualKey : UINT {
    VK_LBUTTON = 1, VK_RBUTTON = 2, VK_MBUTTON = 4, VK_BACK = 8, VK_TAB = 9, VK_RETURN = 13, VK_SHIFT = 16, VK_CONTROL = 17, VK_MENU = 18,
    VK_PAUSE = 19, VK_CAPITAL = 20, VK_ESCAPE = 27, VK_SPACE = 32, VK_PRIOR = 33, VK_NEXT = 34, VK_END = 35, VK_HOME = 36, VK_LEFT = 37,
    VK_UP = 38, VK_RIGHT = 39, VK_DOWN = 40, VK_SNAPSHOT = 44, VK_INSERT = 45, VK_DELETE = 46, VK_LWIN = 91, VK_APPS = 93, VK_NUMPAD0 = 96,
    VK_MULTIPLY = 106, VK_ADD = 107, VK_SUBTRACT = 109, VK_DECIMAL = 110, VK_DIVIDE = 111, VK_F1 = 112, VK_F12 = 123, VK_NUMLOCK = 144,
    VK_SCROLL = 145, VK_OEM_1 = 186, VK_OEM_PLUS = 187, VK_OEM_COMMA = 188, VK_OEM_MINUS = 189, VK_OEM_PERIOD = 190, VK_OEM_2 = 191,
    VK_OEM_3 = 192, VK_OEM_4 = 219, VK_OEM_5 = 220, VK_OEM_6 = 221, VK_OEM_7 = 222
};
constexpr UINT KF_REPEAT = 0x4000; // in the flags of a key that is held
enum SystemColor {
    COLOR_SCROLLBAR = 0, COLOR_BACKGROUND = 1, COLOR_ACTIVECAPTION = 2, COLOR_INACTIVECAPTION = 3, COLOR_MENU = 4, COLOR_WINDOW = 5,
    COLOR_WINDOWFRAME = 6, COLOR_MENUTEXT = 7, COLOR_WINDOWTEXT = 8, COLOR_CAPTIONTEXT = 9, COLOR_ACTIVEBORDER = 10,
    COLOR_INACTIVEBORDER = 11, COLOR_APPWORKSPACE = 12, COLOR_HIGHLIGHT = 13, COLOR_HIGHLIGHTTEXT = 14, COLOR_BTNFACE = 15,
    COLOR_BTNSHADOW = 16, COLOR_GRAYTEXT = 17, COLOR_BTNTEXT = 18, COLOR_INACTIVECAPTIONTEXT = 19, COLOR_BTNHIGHLIGHT = 20,
    COLOR_3DDKSHADOW = 21, COLOR_3DLIGHT = 22
};
enum SystemMetric {
    SM_CXSCREEN = 0, SM_CYSCREEN = 1, SM_CXVSCROLL = 2, SM_CYHSCROLL = 3, SM_CYCAPTION = 4, SM_CXBORDER = 5, SM_CYBORDER = 6,
    SM_CXFULLSCREEN = 16, SM_CYFULLSCREEN = 17, SM_CXSIZE = 30, SM_CYSIZE = 31, SM_CXFRAME = 32, SM_CYFRAME = 33
};
// clang-format on
COLORREF GetSysColor(int which); // follows the palette of the desktop
CBrush* GetSysColorBrush(int which);
int GetSystemMetrics(int which);

struct CREATESTRUCT {
    void* lpCreateParams = nullptr;
    UINT id = 0;
    HWND hwndParent = 0;
    int32_t x = 0, y = 0, cx = 0, cy = 0;
    DWORD style = 0, dwExStyle = 0;
    std::string lpszName, lpszClass;
};
struct WINDOWPOS {
    HWND hwnd = 0, hwndInsertAfter = 0;
    int32_t x = 0, y = 0, cx = 0, cy = 0;
    UINT flags = 0;
};
// 44 bytes, kept byte for byte in workspaces and settings. A length of 0 is ignored when set.
struct WINDOWPLACEMENT {
    int32_t length = 44, flags = 0, showCmd = SW_SHOWNORMAL;
    CPoint ptMinPosition{-1, -1}, ptMaxPosition{-1, -1};
    CRect rcNormalPosition;
};
static_assert(sizeof(WINDOWPLACEMENT) == 44);
constexpr int32_t WPF_RESTORETOMAXIMIZED = 2; // in its flags: a minimised window that was maximised before

struct MINMAXINFO {
    CPoint ptMaxSize, ptMaxPosition, ptMinTrackSize, ptMaxTrackSize;
};
enum ScrollInfoMask : UINT { SIF_RANGE = 1, SIF_PAGE = 2, SIF_POS = 4, SIF_DISABLENOSCROLL = 8, SIF_TRACKPOS = 16, SIF_ALL = 23 };
struct SCROLLINFO {
    UINT fMask = SIF_ALL;
    int32_t nMin = 0, nMax = 100; // the last position that can be reached is nMax - nPage + 1
    UINT nPage = 0;
    int32_t nPos = 0, nTrackPos = 0;
};
struct HELPINFO {
    int32_t iCtrlId = 0;
    HWND hItemHandle = 0;
    UINT dwContextId = 0;
    CPoint MousePos;
};

// clang-format off
enum OwnerDrawControl : UINT { ODT_MENU = 1, ODT_LISTBOX = 2, ODT_COMBOBOX = 3, ODT_BUTTON = 4, ODT_STATIC = 5, ODT_HEADER = 100, ODT_TAB = 101, ODT_LISTVIEW = 102 };
enum OwnerDrawAction : UINT { ODA_DRAWENTIRE = 1, ODA_SELECT = 2, ODA_FOCUS = 4 };
enum OwnerDrawState : UINT { ODS_SELECTED = 1, ODS_GRAYED = 2, ODS_DISABLED = 4, ODS_CHECKED = 8, ODS_FOCUS = 16, ODS_DEFAULT = 32, ODS_COMBOBOXEDIT = 0x1000 };
// clang-format on
struct DRAWITEMSTRUCT {
    UINT CtlType = 0, CtlID = 0;
    int32_t itemID = -1; // -1: the control is empty, only the focus is to be drawn
    UINT itemAction = ODA_DRAWENTIRE, itemState = 0;
    HWND hwndItem = 0;
    CDC* hDC = nullptr;
    CRect rcItem;
    WPARAM itemData = 0;
};
struct MEASUREITEMSTRUCT {
    UINT CtlType = 0, CtlID = 0;
    int32_t itemID = -1;
    UINT itemWidth = 0, itemHeight = 0;
    WPARAM itemData = 0;
};
struct COMPAREITEMSTRUCT {
    UINT CtlType = 0, CtlID = 0;
    HWND hwndItem = 0;
    int32_t itemID1 = -1;
    WPARAM itemData1 = 0;
    int32_t itemID2 = -1;
    WPARAM itemData2 = 0;
};

// What every notice with a record begins with.
struct NMHDR {
    HWND hwndFrom = 0;
    UINT idFrom = 0;
    int32_t code = 0;
};
// clang-format off
enum CommonNotice {
    NM_CLICK = -2, NM_DBLCLK = -3, NM_RETURN = -4, NM_RCLICK = -5, NM_RDBLCLK = -6, NM_SETFOCUS = -7, NM_KILLFOCUS = -8, NM_CUSTOMDRAW = -12,
    NM_HOVER = -13, NM_RELEASEDCAPTURE = -16
};
// clang-format on
