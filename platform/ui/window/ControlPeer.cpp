#include "platform/ui/window/ControlPeer.h"

#include "platform/core/include/Letters.h"
#include "platform/qt.h"
#include "platform/ui/drawing/ToolkitDC.h"
#include "platform/ui/input/CurrentEvent.h"
#include "platform/ui/input/KeyCodes.h"
#include "platform/ui/style/Colors.h"
#include "platform/ui/style/Style.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>

#include <unordered_map>

static std::unordered_map<HWND, int>& Holds() {
    static auto& holds = *new std::unordered_map<HWND, int>;
    return holds;
}

void HoldNoticesOf(const CWnd& parent, bool hold) {
    int& count = Holds()[parent.m_hWnd];
    count += hold ? 1 : -1;
    if (count <= 0) Holds().erase(parent.m_hWnd);
}

bool AreNoticesHeld(const WindowPeer* parent) { return parent && !Holds().empty() && Holds().count(parent->Handle()); }

bool ControlPeer::Notify(int code) {
    if (m_held || destroying || AreNoticesHeld(Listener())) return true;
    const HWND self = m_handle;
    LRESULT result = 0;
    if (!ReflectNotice(code, nullptr, result) && Of(self) == this && Listener())
        ::SendMessage(Listener()->Handle(), WM_COMMAND, MAKELONG(id, WORD(code)), LPARAM(self));
    return Of(self) == this;
}

bool ControlPeer::Notify(int code, NMHDR& notice, LRESULT* answer) {
    if (m_held || destroying || AreNoticesHeld(Listener())) return true;
    const HWND self = m_handle;
    notice.hwndFrom = self;
    notice.idFrom = id;
    notice.code = code;
    LRESULT result = 0;
    if (!ReflectNotice(code, &notice, result) && Of(self) == this && Listener())
        result = ::SendMessage(Listener()->Handle(), WM_NOTIFY, id, LPARAM(&notice));
    if (answer) *answer = result;
    return Of(self) == this;
}

void ControlPeer::Created() {
    m_widget->setMouseTracking(true);
    if (!m_widget->testAttribute(Qt::WA_SetCursor)) m_widget->setCursor(Qt::ArrowCursor); // else it shows that of the window around
    ColorsChanged();
}

void ControlPeer::SetFont(CFont* newFont) {
    WindowPeer::SetFont(newFont);
    if (m_widget) m_widget->setFont(newFont && newFont->IsValid() ? ToolkitFont(*newFont) : QFont());
}

void ControlPeer::Enabled(bool enabled) {
    if (m_widget) m_widget->setEnabled(enabled);
    ColorsChanged();
}

// The window around decides about colours, in the words of a context that is only asked for them afterwards.
void ControlPeer::ColorsChanged() {
    if (!m_widget || !Listener()) return;
    const UINT kind = ColorKind();
    CDC dc;
    dc.CreateCompatibleDC();
    dc.SetTextColor(kNoColor);
    dc.SetBkColor(kNoColor);
    CBrush* brush = ReflectColors(dc, kind);
    if (!brush)
        brush =
            reinterpret_cast<CBrush*>(::SendMessage(Listener()->Handle(), WM_CTLCOLOREDIT + kind - CTLCOLOR_EDIT, WPARAM(&dc), m_handle));
    if (!brush && dc.GetTextColor() == kNoColor) {
        if (m_colored) m_widget->setPalette(QPalette());
        m_colored = false;
        return;
    }
    QPalette palette = QApplication::palette(m_widget);
    if (dc.GetTextColor() != kNoColor)
        for (auto role : {QPalette::Text, QPalette::WindowText, QPalette::ButtonText}) palette.setColor(role, ToQColor(dc.GetTextColor()));
    if (brush && brush->GetKind() == CBrush::Solid)
        for (auto role : {QPalette::Base, QPalette::Window, QPalette::Button}) palette.setColor(role, ToQColor(brush->Color()));
    m_widget->setPalette(palette);
    m_widget->setProperty("ownColors", brush != nullptr); // the style fills with them
    m_colored = true;
}

bool ControlPeer::DrawItem(QPainter& painter, const QRect& area, DRAWITEMSTRUCT& item, const QColor& ownGround) {
    const HWND self = m_handle;
    item.CtlID = id;
    item.hwndItem = self;
    const bool selected = (item.itemState & ODS_SELECTED) && item.CtlType != ODT_BUTTON; // there it means pressed
    const RowMark mark = MarkIn(*m_widget);
    const COLORREF ground = ToColorRef(selected              ? mark.ground
                                       : ownGround.isValid() ? ownGround
                                                             : m_widget->palette().color(QPalette::Base));
    DrawThroughDC(painter, area, ground, [&](CDC& dc) {
        dc.SetTextColor(ToColorRef(selected ? mark.text : m_widget->palette().color(QPalette::Text)));
        dc.SetBkColor(ground);
        if (font) dc.SelectObject(font);
        item.hDC = &dc;
        item.rcItem = {0, 0, area.width(), area.height()};
        const auto ask = [&] {
            if (!ReflectDraw(item) && Of(self) == this && Listener()) ::SendMessage(Listener()->Handle(), WM_DRAWITEM, id, LPARAM(&item));
        };
        ask();
        if (item.itemAction != ODA_DRAWENTIRE || !(item.itemState & ODS_FOCUS) || item.CtlType == ODT_BUTTON || Of(self) != this) return;
        item.itemAction = ODA_FOCUS; // lists hear of the focus by itself, over the finished entry
        ask();
    });
    return Of(self) == this;
}

bool ControlPeer::MeasureItem(MEASUREITEMSTRUCT& item) {
    const HWND self = m_handle;
    item.CtlID = id;
    if (!ReflectMeasure(item) && Of(self) == this && Listener()) ::SendMessage(Listener()->Handle(), WM_MEASUREITEM, id, LPARAM(&item));
    return Of(self) == this;
}

// A message that came without an event makes one, so that it works like input.
static void DeliverMade(QWidget* control, UINT message, WPARAM wParam, LPARAM lParam) {
    QWidget* target = control->focusProxy() ? control->focusProxy() : control;
    const auto flags = UINT(wParam);
    switch (message) {
    case WM_KEYDOWN:
    case WM_KEYUP: {
        if (message == WM_KEYDOWN && (flags == VK_RETURN || flags == VK_BACK || flags == VK_SPACE || (flags >= '0' && flags <= 'Z')))
            return; // its character comes too
        QKeyEvent event(message == WM_KEYDOWN ? QEvent::KeyPress : QEvent::KeyRelease, KeyToQt(flags),
                        QGuiApplication::queryKeyboardModifiers());
        static_cast<QObject*>(target)->event(&event);
        return;
    }
    case WM_CHAR: {
        const int key = flags == '\r' || flags == '\n' ? int(Qt::Key_Return)
                        : flags == '\b'                ? int(Qt::Key_Backspace)
                        : flags == 27                  ? int(Qt::Key_Escape)
                                                       : 0;
        QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier, ToQt(LetterOf(flags)));
        static_cast<QObject*>(target)->event(&event);
        return;
    }
    case WM_LBUTTONDOWN:
    case WM_LBUTTONUP:
    case WM_RBUTTONDOWN:
    case WM_RBUTTONUP:
    case WM_MOUSEMOVE: {
        const QPoint at{int16_t(LOWORD(uintptr_t(lParam))), int16_t(HIWORD(uintptr_t(lParam)))};
        const QEvent::Type type = message == WM_MOUSEMOVE                                  ? QEvent::MouseMove
                                  : message == WM_LBUTTONDOWN || message == WM_RBUTTONDOWN ? QEvent::MouseButtonPress
                                                                                           : QEvent::MouseButtonRelease;
        const Qt::MouseButton button = message == WM_MOUSEMOVE     ? Qt::NoButton
                                       : message >= WM_RBUTTONDOWN ? Qt::RightButton
                                                                   : Qt::LeftButton;
        QMouseEvent event(type, at, control->mapToGlobal(at), button, type == QEvent::MouseButtonPress ? button : Qt::NoButton,
                          Qt::NoModifier);
        static_cast<QObject*>(control)->event(&event);
        return;
    }
    }
}

LRESULT ControlPeer::Default(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_KEYDOWN:
    case WM_KEYUP:
    case WM_CHAR:
    case WM_SYSKEYDOWN:
    case WM_SYSKEYUP:
    case WM_SYSCHAR:
    case WM_LBUTTONDOWN:
    case WM_LBUTTONUP:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
    case WM_RBUTTONUP:
    case WM_RBUTTONDBLCLK:
    case WM_MBUTTONDOWN:
    case WM_MBUTTONUP:
    case WM_MOUSEMOVE:
        if (message == WM_KEYDOWN && wParam == VK_F1) break;
        if (!DeliverCurrentEvent(message) && !IsInputAtHand() && m_widget) DeliverMade(m_widget, message, wParam, lParam);
        return 0;
    case WM_SETFOCUS:
    case WM_KILLFOCUS: DeliverCurrentEvent(message); return 0;
    case WM_MOUSEWHEEL:
    case WM_CONTEXTMENU: { // the widget first, then the window around it
        const HWND self = m_handle;
        if (DeliverCurrentEvent(message) && (Of(self) != this || WasEventTaken())) return 0;
        break;
    }
    case WM_SETREDRAW:
        if (m_widget) m_widget->setUpdatesEnabled(wParam != 0);
        break;
    case WM_SYSCOLORCHANGE: ColorsChanged(); return 0;
    }
    return WindowPeer::Default(message, wParam, lParam);
}
