#include "platform/ui/input/Keys.h"

#include "platform/core/include/Characters.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/TypedNumber.h"
#include "platform/ui/input/ClickSeries.h"
#include "platform/ui/input/CurrentEvent.h"
#include "platform/ui/input/Focus.h"
#include "platform/ui/input/HastyKeys.h"
#include "platform/ui/input/Input.h"
#include "platform/ui/input/KeyCodes.h"
#include "platform/ui/window/WindowPeer.h"

#include <QAbstractButton>
#include <QApplication>
#include <QContextMenuEvent>
#include <QDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QRegularExpression>

static bool s_keysDown[256] = {};
static bool s_writes = false; // with the key that is told, though a finger is still on Ctrl or Alt

// Nobody hears of a release while the focus is on its way to another window, or in another program.
void NoteModifiers(Qt::KeyboardModifiers modifiers) {
    s_keysDown[VK_SHIFT] = modifiers & Qt::ShiftModifier;
    s_keysDown[VK_CONTROL] = modifiers & Qt::ControlModifier;
    s_keysDown[VK_MENU] = modifiers & Qt::AltModifier;
}

void NoteModifiers(const QInputEvent& event) {
    if (event.spontaneous()) NoteModifiers(event.modifiers()); // tests and `suite drive` press them one by one
}

// What was typed behind a dialog's Enter, while the program was busy, still comes there, and would change what it has just taken.
static bool IsAnswered(const QWidget& window) { return window.windowType() == Qt::Dialog && window.isHidden(); }

// The decimal key of a German number pad writes a comma, which parts thousands where the desktop's decimal sign is a point, or begins an
// interval. Behind a name, as in "IBM,5", it is meant so.
static bool IsForeignDecimalPoint(const QWidget& widget, const QKeyEvent& event) {
    const auto* field = qobject_cast<const QLineEdit*>(&widget);
    if (!field || event.type() != QEvent::KeyPress || !(event.modifiers() & Qt::KeypadModifier) || event.text() != QLatin1String(",")
        || DesktopMarks() != NumberMarks::Point)
        return false;
    static const QRegularExpression number(QStringLiteral(R"((^|[ (+*/-])\d+$)"));
    return number.match(field->text().left(field->hasSelectedText() ? field->selectionStart() : field->cursorPosition())).hasMatch();
}

// The toolkit's own menus and message boxes look for the letter that was written.
static bool PressLatinLetter(QWidget& widget, const QKeyEvent& event, char letter) {
    if (!qobject_cast<QMenu*>(&widget) && !qobject_cast<QMenuBar*>(&widget) && !qobject_cast<QAbstractButton*>(&widget)) return false;
    for (const QAction* action : widget.actions())
        if (action->text().startsWith(event.text(), Qt::CaseInsensitive)) return false; // the user's own name for something
    QKeyEvent latin(event.type(), letter, event.modifiers(), TextOfLatin(letter, event), event.isAutoRepeat());
    QCoreApplication::sendEvent(&widget, &latin);
    return true;
}

// Of a panel in one of the toolkit's dialogs, which else would get neither Tab nor Enter from there.
static bool IsForDialogAround(const QWidget& control, const QKeyEvent& event) {
    const int key = event.key();
    const bool ofDialog =
        key == Qt::Key_Tab || key == Qt::Key_Backtab || key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Escape;
    return ofDialog && event.type() == QEvent::KeyPress && qobject_cast<const QDialog*>(control.window());
}

static bool Write(QWidget& box, const QKeyEvent& event, const QString& sign) {
    const bool outer = std::exchange(s_writes, true);
    QKeyEvent typed(event.type(), event.key(), event.modifiers() & ~kCommandKeys, event.nativeScanCode(), event.nativeVirtualKey(),
                    event.nativeModifiers(), sign, event.isAutoRepeat());
    QCoreApplication::sendEvent(&box, &typed);
    s_writes = outer;
    return true;
}

// In the flags of a key, beside KF_REPEAT.
constexpr UINT kScanCode = 0xFF, kExtendedKey = 0x100, kAltDown = 0x2000, kKeyUp = 0x8000;

bool TakeKey(QWidget& widget, QKeyEvent& event) {
    if (IsAnswered(*widget.window())) return true;
    if (QWidget* next = MeantInsteadOf(widget)) return QCoreApplication::sendEvent(next, &event);
    if (IsBounce(widget, event)) return true;
    const bool repeated = IsRepeated(event);
    NoteModifiers(event);
    if (IsForeignDecimalPoint(widget, event)) {
        QKeyEvent point(event.type(), Qt::Key_Period, event.modifiers(), QStringLiteral("."), event.isAutoRepeat());
        return QCoreApplication::sendEvent(&widget, &point);
    }
    const QString number = NumberIn(widget, event), letter = LetterBehindCommand(event);
    if (!number.isEmpty() && (event.modifiers() & Qt::ControlModifier)) return Write(widget, event, number);
    const bool down = event.type() == QEvent::KeyPress;
    const char latin = LatinLetterOf(event);
    const UINT key = latin ? UINT(latin) : KeyFromQt(event.key(), event.modifiers(), event.nativeScanCode());
    if (key && key < 256) s_keysDown[key] = down;
    if (down) EndClicks(); // two clicks with a key between them are no double click
    WindowPeer* peer = WindowPeer::Of(&widget);
    if (!peer || (peer->LeavesInputTo(widget) && !peer->IsBlocked())) return down && latin && PressLatinLetter(widget, event, latin);
    if (IsForDialogAround(widget, event)) return QCoreApplication::sendEvent(widget.window(), &event), true;
    event.accept();
    if (peer->IsBlocked() || (!down && repeated)) return true;

    const bool alt = (event.modifiers() & Qt::AltModifier) && !(event.modifiers() & Qt::ControlModifier);
    const bool extended = key >= VK_PRIOR && key <= VK_DELETE && !(event.modifiers() & Qt::KeypadModifier);
    const UINT flags = (event.nativeScanCode() & kScanCode) | (extended ? kExtendedKey : 0) | (alt ? kAltDown : 0)
                       | (repeated || !down ? KF_REPEAT : 0) | (down ? 0 : kKeyUp);
    const LPARAM details = LPARAM(MAKELONG(1, flags));
    const HWND window = peer->Handle();
    const UINT base = alt || key == VK_F1 + 9 ? WM_SYSKEYDOWN : WM_KEYDOWN;
    const CPoint screen = GetCursorPos();

    std::vector<uint32_t> characters;
    if (down) {
        characters = CharactersOf(alt && latin ? TextOfLatin(latin, event) : event.text());
        if (key == VK_RETURN) characters = {event.modifiers() & Qt::ControlModifier ? UINT('\n') : UINT('\r')};
        if (key == VK_DELETE) characters.clear();
    }
    const bool letterWithAlt = alt && !characters.empty() && characters[0] >= ' '; // a command, which a text field would write down
    CurrentEvent current(peer->HasInnerWidgets() && !letterWithAlt ? &widget : nullptr, &event,
                         characters.empty() ? base + (down ? 0 : 1) : base + 2);
    MSG message{window, base + (down ? 0 : 1), key, details, GetTickCount(), screen};
    if (PreTranslate(message)) return true;
    if (!number.isEmpty()) return Write(widget, event, number);
    if (!letter.isEmpty()) return Write(widget, event, letter);
    if (down && key == VK_F1 + 9 && event.modifiers() == Qt::ShiftModifier) { // the menu key of keyboards that have none
        const QPoint middle = widget.rect().center();
        QContextMenuEvent menu(QContextMenuEvent::Keyboard, middle, widget.mapToGlobal(middle));
        QCoreApplication::sendEvent(&widget, &menu);
        return true;
    }
    ::SendMessage(message.hwnd, message.message, message.wParam, message.lParam);
    for (const uint32_t character : characters) {
        if (!WindowPeer::Of(window)) break;
        DispatchInput({window, base + 2, character, details, GetTickCount(), screen});
    }
    event.accept();
    return true;
}

Qt::KeyboardModifiers ModifiersOfKey() {
    const Qt::KeyboardModifiers held = QGuiApplication::keyboardModifiers();
    return s_writes ? held & ~kCommandKeys : held;
}

bool IsKeyPressed(UINT key) {
    if (s_writes && (key == VK_CONTROL || key == VK_MENU)) return false;
    const Qt::KeyboardModifiers keys = QGuiApplication::queryKeyboardModifiers();
    switch (key) {
    case VK_LBUTTON: return QGuiApplication::mouseButtons() & Qt::LeftButton;
    case VK_RBUTTON: return QGuiApplication::mouseButtons() & Qt::RightButton;
    case VK_MBUTTON: return QGuiApplication::mouseButtons() & Qt::MiddleButton;
    case VK_SHIFT: return (keys & Qt::ShiftModifier) || s_keysDown[VK_SHIFT];
    case VK_CONTROL: return (keys & Qt::ControlModifier) || s_keysDown[VK_CONTROL];
    case VK_MENU: return (keys & Qt::AltModifier) || s_keysDown[VK_MENU];
    }
    return key < 256 && s_keysDown[key];
}

short GetKeyState(UINT key) { return IsKeyPressed(key) ? short(0x8000) : short(0); }
short GetAsyncKeyState(UINT key) { return GetKeyState(key); }

void SendKeyInput(UINT key, bool shift, bool control, bool alt) {
    QWidget* target = QApplication::focusWidget();
    if (!target) target = WantedFocus(); // its frame isn't active yet
    if (!target) return;
    Qt::KeyboardModifiers modifiers;
    modifiers.setFlag(Qt::ShiftModifier, shift);
    modifiers.setFlag(Qt::ControlModifier, control);
    modifiers.setFlag(Qt::AltModifier, alt);
    QString text;
    if (IsUpper(key))
        text = QChar(control ? key - 64 : shift ? key : key + 32);
    else if ((IsDigit(key) && !shift) || key == VK_SPACE || key == VK_BACK || key == VK_TAB || key == VK_RETURN || key == VK_ESCAPE)
        text = QChar(key);
    for (QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease})
        QCoreApplication::postEvent(target, new QKeyEvent(type, KeyToQt(key), modifiers, text));
}
