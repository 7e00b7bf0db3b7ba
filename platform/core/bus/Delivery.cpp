// Messages go to a window's thread here, or over the bus to the program that has it.
#include "platform/core/include/MsgWnd.h"

#include "platform/core/bus/Foreign.h"
#include "platform/core/bus/Published.h"
#include "platform/core/loop/ThreadLine.h"
#include "platform/core/loop/WindowTable.h"

LRESULT SendMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    ThreadLine* line = WindowTable::LineOf(window);
    if (!line) return window ? Foreign::Send(window, message, wParam, lParam) : 0;
    if (!line->IsCurrent()) return line->SendAndWait({window, message, wParam, lParam, {}, {}});
    CMsgWnd* target = WindowTable::Find(window, *line);
    return target ? target->CallWindowProc(message, wParam, lParam) : 0;
}

BOOL PostMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, std::function<void(LPARAM)> drop) {
    if (ThreadLine* line = WindowTable::LineOf(window)) {
        ThreadLine::Posted posted{window, message, wParam, lParam, {}};
        if (drop) posted.extra.reset(new ThreadLine::Extra{std::move(drop), {}});
        return line->Post(std::move(posted));
    }
    if (window && Foreign::Post(window, message, wParam, lParam)) return TRUE;
    if (drop) drop(lParam);
    return FALSE;
}

BOOL IsWindow(HWND window) { return window && (WindowTable::LineOf(window) || Foreign::IsAlive(window)); }

bool IsHungWindow(HWND window) {
    ThreadLine* line = WindowTable::LineOf(window);
    return line ? Published::IsVisible(window) && line->IsHung() : window && Foreign::IsHung(window);
}
