#include "platform/ui/window/BorrowedKeys.h"

#include "platform/ui/include/Edit.h"
#include "platform/ui/include/ListBox.h"
#include "platform/ui/toolkit/PrivateCalls.h"

#include <QPointer>
#include <QWidget>
#include <QWindow>

static QPointer<QWidget> s_borrower;

static void SetTakesKeys(QWidget& window, bool takes) {
    const Qt::WindowFlags flags = window.windowFlags();
    window.overrideWindowFlags(takes ? flags & ~Qt::WindowDoesNotAcceptFocus : flags | Qt::WindowDoesNotAcceptFocus);
    if (QWindow* handle = window.windowHandle()) handle->setFlag(Qt::WindowDoesNotAcceptFocus, !takes);
}

void LeaveKeys(QWidget& window) {
    SetTakesKeys(window, false);
    toolkit::DeclineKeys(*window.windowHandle());
}

bool LeavesKeys(const QWidget& window) { return window.windowFlags() & Qt::WindowDoesNotAcceptFocus; }

bool TakesTyping(const CWnd& control) {
    return dynamic_cast<const CComboBox*>(&control) || (dynamic_cast<const CEdit*>(&control) && !(control.GetStyle() & ES_READONLY));
}

void BorrowKeys(QWidget& window) {
    if (!LeavesKeys(window)) return;
    SetTakesKeys(window, true);
    s_borrower = &window;
}

void ReturnBorrowedKeys(const QWidget& active) {
    for (const QWidget* window = &active; window && s_borrower; window = window->parentWidget()) // such as its message box
        if (window == s_borrower) return;
    if (s_borrower) SetTakesKeys(*s_borrower, false);
    s_borrower = nullptr;
}
