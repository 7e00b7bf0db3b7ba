#include "platform/ui/input/HastyKeys.h"

#include "platform/ui/input/Hands.h"
#include "platform/ui/input/KeyCodes.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QPlainTextEdit>

// A held key goes up and down in one moment. The toolkit takes that for two strokes when the second half comes late, as on a busy machine.
bool IsRepeated(const QKeyEvent& event) {
    static struct {
        quint32 key = 0;
        ulong time = 0;
    } s_release;
    constexpr ulong kBounce = 100; // ms; no finger taps so quickly, and the second stroke would take a list's next row, or another window
    static struct {
        int key = 0;
        ulong time = 0;
    } s_press;
    if (event.type() == QEvent::KeyPress) {
        const auto before = std::exchange(s_press, {event.key(), event.timestamp()});
        const bool removes = event.key() == Qt::Key_Delete || event.key() == Qt::Key_F4;
        if (removes && event.key() == before.key && before.time && event.timestamp() - before.time < kBounce) return true;
    }
    if (event.type() == QEvent::KeyRelease) s_release = {event.nativeScanCode(), event.timestamp()};
    const bool wasUp = event.type() == QEvent::KeyPress && event.timestamp() && event.nativeScanCode() == s_release.key
                       && event.timestamp() == s_release.time;
    return wasUp || event.isAutoRepeat();
}

static bool MayBounce(const QWidget& widget, int key) {
    const bool isInMenu = qobject_cast<const QMenu*>(&widget) || qobject_cast<const QMenuBar*>(&widget);
    if (key == Qt::Key_Return || key == Qt::Key_Enter) return true;
    if (key == Qt::Key_Escape) return !isInMenu; // many leave menus in a hurry
    return isInMenu && key < Qt::Key_Escape;     // letters; elsewhere they may write a symbol such as AA
}

// A finger that bounces means neither what comes up behind the dialog, menu or list that its first stroke has closed, nor an item of the
// menu that this has opened.
bool IsBounce(const QWidget& widget, const QKeyEvent& event) {
    constexpr ulong kBounce = 100; // ms, in which nobody presses a key twice on purpose
    static struct {
        int key = 0;
        ulong time = 0;
        const QWidget* window = nullptr;
        uint32_t closed = 0;
    } s_stroke;
    if (event.type() != QEvent::KeyPress || !event.timestamp()) return false;
    const bool isQuick = event.key() == s_stroke.key && event.timestamp() != s_stroke.time // else it's the same one, passed on
                         && event.timestamp() - s_stroke.time < kBounce;
    const bool hasClosed = s_stroke.closed != ClosedCount();
    const bool hasOpened = qobject_cast<const QMenu*>(&widget) && s_stroke.window != &widget;
    const bool bounces = isQuick && (hasClosed || hasOpened) && MayBounce(widget, event.key());
    if (bounces)
        s_stroke.time = event.timestamp();
    else
        s_stroke = {event.key(), event.timestamp(), widget.window(), ClosedCount()};
    return bounces;
}

static bool IsBoxOfDialog(const QWidget& widget) {
    const bool isBox = qobject_cast<const QLineEdit*>(&widget) || qobject_cast<const QPlainTextEdit*>(&widget);
    return isBox && widget.window()->windowType() == Qt::Dialog;
}

// A finger often stays on Ctrl or Alt while the next ones begin a number. In a dialog's box only an underlined digit is meant otherwise.
QString NumberIn(const QWidget& widget, const QKeyEvent& event) {
    constexpr std::string_view kNumber = "0123456789.,-";
    const int key = event.key();
    const bool isNumber = (event.modifiers() & kCommandKeys) && key < 0x80 && kNumber.find(char(key)) != kNumber.npos;
    return isNumber && IsBoxOfDialog(widget) ? QString(QChar(key)) : QString();
}

// The finger that has given a command may still be on Ctrl as others begin a symbol.
QString LetterBehindCommand(const QKeyEvent& event) {
    constexpr ulong kHurry = 300; // ms
    static struct {
        int key = 0;
        ulong time = 0;
    } s_command; // of the last key with Ctrl
    if (event.type() != QEvent::KeyPress || !event.timestamp()) return {};
    const bool isCommand = event.modifiers() == Qt::ControlModifier && event.key() != Qt::Key_Control && !event.isAutoRepeat();
    const auto before = std::exchange(s_command, {isCommand ? event.key() : 0, event.timestamp()});
    const bool isOther = before.key && before.key != event.key(); // the same one again only insists
    constexpr std::string_view kOfText = "ACVXYZ";                // commands, too, though no table has them
    const bool isLetter = event.key() >= Qt::Key_A && event.key() <= Qt::Key_Z && kOfText.find(char(event.key())) == kOfText.npos;
    return isCommand && isLetter && isOther && event.timestamp() - before.time < kHurry ? QString(QChar(event.key() + 32)) : QString();
}
