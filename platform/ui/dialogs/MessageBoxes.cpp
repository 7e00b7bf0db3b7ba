#include "platform/ui/dialogs/MessageBoxes.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Services.h"
#include "platform/qt.h"
#include "platform/ui/dialogs/ToolkitDialog.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/AnswerKeys.h"
#include "platform/ui/include/Notice.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/include/Wnd.h"
#include "platform/ui/input/Focus.h"
#include "platform/ui/input/KeyCodes.h"
#include "platform/ui/input/MenuPresses.h"
#include "platform/ui/window/Gallery.h"
#include "platform/ui/window/WindowPeer.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QLabel>
#include <QMessageBox>
#include <QPushButton>
#include <QScreen>
#include <QTimer>

#include <algorithm>
#include <optional>
#include <span>

static MessageBoxHook s_hook;
void SetMessageBoxHook(MessageBoxHook hook) { s_hook = std::move(hook); }
int AnswerOfNobody(UINT type) { return (type & 15) == MB_OK ? IDOK : (type & 15) == MB_YESNO ? IDNO : IDCANCEL; }

namespace {

struct Button {
    int answer;
    const char* text;
    QMessageBox::ButtonRole role;
};
constexpr Button kOk{IDOK, "OK", QMessageBox::AcceptRole}, kCancel{IDCANCEL, "Cancel", QMessageBox::RejectRole},
    kYes{IDYES, "&Yes", QMessageBox::YesRole}, kNo{IDNO, "&No", QMessageBox::NoRole}, kRetry{IDRETRY, "&Retry", QMessageBox::AcceptRole};
constexpr Button kAbortRetryIgnore[] = {
    {IDABORT, "&Abort", QMessageBox::AcceptRole}, kRetry, {IDIGNORE, "&Ignore", QMessageBox::RejectRole}};
constexpr Button kOkOnly[] = {kOk}, kOkCancel[] = {kOk, kCancel}, kYesNoCancel[] = {kYes, kNo, kCancel}, kYesNo[] = {kYes, kNo},
                 kRetryCancel[] = {kRetry, kCancel};

std::span<const Button> ButtonsOf(UINT type) {
    switch (type & 15) {
    case MB_OKCANCEL: return kOkCancel;
    case MB_ABORTRETRYIGNORE: return kAbortRetryIgnore;
    case MB_YESNOCANCEL: return kYesNoCancel;
    case MB_YESNO: return kYesNo;
    case MB_RETRYCANCEL: return kRetryCancel;
    }
    return kOkOnly;
}

QMessageBox::Icon IconOf(UINT type) {
    switch (type & 0xF0) {
    case MB_ICONHAND: return QMessageBox::Critical;
    case MB_ICONQUESTION: return QMessageBox::Question;
    case MB_ICONEXCLAMATION: return QMessageBox::Warning;
    case MB_ICONASTERISK: return QMessageBox::Information;
    }
    return QMessageBox::NoIcon;
}

// The toolkit breaks the lines of every wide box anew, even where a text has short lines of its own.
void KeepShortLinesWhole(QMessageBox& box) {
    constexpr int kShortLine = 560, kLeastBroken = 500; // it breaks no lines in a narrower box, but cuts them off
    auto* label = box.findChild<QLabel*>(QStringLiteral("qt_msgbox_label"));
    if (!label) return;
    int widest = 0;
    for (const QString& line : box.text().split(QLatin1Char('\n'))) {
        const int width = label->fontMetrics().horizontalAdvance(line) + 1;
        widest = std::max(widest, width <= kShortLine ? width : kLeastBroken);
    }
    label->setMinimumWidth(widest);
}

// A symbol that was pasted by mistake may have any length. The buttons must stay on the screen, and the end says what is wrong.
QString WithoutLongMiddle(const QString& text) {
    constexpr int kLongest = 1500, kEnd = 300;
    return text.size() <= kLongest ? text : text.left(kLongest - kEnd) + QStringLiteral(" ... ") + text.right(kEnd);
}

enum class Cause { Command, Entry, Unasked };

// Somebody may be at his next entry when the message about the last one comes, and hasn't seen it yet.
class NextEntry {
public:
    bool Takes(QMessageBox& box, const QKeyEvent& key, bool isLetter) {
        if (m_text.isEmpty() && !isLetter) return false;
        switch (key.key()) {
        case Qt::Key_Return:
        case Qt::Key_Enter:
            m_isEntered = true;
            box.accept();
            return true;
        case Qt::Key_Escape: m_text.clear(); break;
        case Qt::Key_Backspace: m_text.chop(1); break;
        case Qt::Key_Tab: m_text += QLatin1Char(','); break; // leads from a symbol to its interval
        default:
            if (!isLetter && key.key() != Qt::Key_Space) return false;
            m_text += key.text();
        }
        box.setInformativeText(m_text);
        return key.key() != Qt::Key_Escape;
    }
    void GiveUp() {
        m_text.clear();
        m_hasLeft = true;
    }
    TypedEntry Typed() const { return {FromQt(m_text), m_isEntered, m_text.isEmpty() && !m_hasLeft}; }

private:
    QString m_text;
    bool m_isEntered = false, m_hasLeft = false;
};

// Who clicks a window below goes on there, and the letters that follow are meant for that one.
class ClickBelow : public QObject {
public:
    ClickBelow(QMessageBox& box, NextEntry& next) : m_box(box), m_next(next) { qApp->installEventFilter(this); }

private:
    bool eventFilter(QObject* to, QEvent* event) override {
        if (event->type() != QEvent::MouseButtonPress || !to->isWidgetType() || !m_box.isVisible()) return false;
        const WindowPeer* below = WindowPeer::Of(static_cast<QWidget*>(to));
        if (!below || below->Wnd().GetTopLevelParent()->IsWindowEnabled()) return false;
        m_next.GiveUp();
        m_box.accept();
        PressAgain(static_cast<const QMouseEvent&>(*event));
        event->accept();
        return true;
    }
    QMessageBox& m_box;
    NextEntry& m_next;
};

// Keeps a box open under fingers that mean another window: a bare letter presses a button, as Enter does.
class TypedOn : public QObject, public GuardedQuestion {
public:
    TypedOn(Cause cause, QMessageBox& box, NextEntry* next)
        : m_box(box), m_next(next), m_isNotice(cause != Cause::Command),
          m_keys(m_isNotice ? AnswerKeys::kReading : AnswerKeys::kUsualWord,
                 cause == Cause::Entry ? AnswerKeys::kGlance : AnswerKeys::kReading) {}
    bool IsUnread() const override { return m_keys.IsUnread(); }

private:
    bool eventFilter(QObject* to, QEvent* event) override {
        if (event->type() == QEvent::Paint && !m_open.isValid()) m_open.start();
        if (event->type() == QEvent::Paint) m_keys.Shown();
        if (IsBlindClick(*event)) return true;
        if (event->type() == QEvent::WindowActivate) m_keys.GotKeys();
        if (event->type() != QEvent::KeyPress || m_answers) return false;
        const auto& key = static_cast<const QKeyEvent&>(*event);
        if (key.key() == Qt::Key_Up || key.key() == Qt::Key_Down) return true; // meant for the rows below; Enter would say Yes behind it
        if (key.key() == Qt::Key_Escape && !m_isNotice) return false;          // loses nothing
        const QString text = key.text();
        const bool isLetter = !(key.modifiers() & kCommandKeys) && !text.isEmpty() && text.front().isPrint() && !text.front().isSpace();
        const AnswerKeys::Verdict verdict = m_keys.Judge(isLetter ? text.front().unicode() : u'\0');
        if (m_next && m_next->Takes(m_box, key, isLetter)) return true;
        if (verdict == AnswerKeys::kAnswers) return false;
        if (verdict == AnswerKeys::kTyped || m_isNotice)
            m_alone.stop();
        else if (!m_alone.isActive())
            Answer(*to, key);
        return true;
    }
    // A hand on its way can't stop as the box comes up under it.
    bool IsBlindClick(const QEvent& event) const {
        const bool isClick = event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonDblClick;
        return isClick && event.spontaneous() && (!m_open.isValid() || m_open.elapsed() < qint64(kSeenTime));
    }
    void Answer(QObject& to, const QKeyEvent& key) {
        m_alone.disconnect();
        m_alone.callOnTimeout([this, &to, code = key.key(), modifiers = key.modifiers(), text = key.text()] {
            QKeyEvent answer(QEvent::KeyPress, code, modifiers, text);
            m_answers = true;
            QApplication::sendEvent(&to, &answer);
            m_answers = false;
            // The toolkit shows it pressed for a while. The next letters are meant for another window already.
            const auto buttons = static_cast<QWidget&>(to).window()->findChildren<QAbstractButton*>();
            const auto pressed = std::ranges::find_if(buttons, &QAbstractButton::isDown);
            if (pressed != buttons.end()) (*pressed)->click();
        });
        m_alone.setSingleShot(true);
        m_alone.start(AnswerKeys::kAlone);
    }
    QMessageBox& m_box;
    NextEntry* const m_next;
    const bool m_isNotice;
    bool m_answers = false;
    AnswerKeys m_keys;
    QTimer m_alone;
    QElapsedTimer m_open;
};

int ShowBox(const std::string& text, UINT type, const std::string& caption, Cause cause = Cause::Command, NextEntry* next = nullptr) {
    const auto buttons = ButtonsOf(type);
    const size_t standard = std::min<size_t>(type >> 8 & 15, buttons.size() - 1);
    int answer = buttons[standard].answer;
    const bool answered = (s_hook && s_hook(text, type, answer)) || IsQuitting();
    if (answered && !gallery::IsOpen()) return answer;

    QMessageBox box;
    box.setWindowTitle(ToQt(!caption.empty() ? caption : AfxGetApp() ? AfxGetApp()->m_name : ""));
    box.setTextFormat(Qt::PlainText);
    box.setText(WithoutLongMiddle(ToQt(text)));
    box.setIcon(IconOf(type));
    std::vector<QPushButton*> made;
    for (const Button& button : buttons) {
        made.push_back(box.addButton(QString::fromLatin1(button.text), button.role));
        made.back()->setProperty(kAnswerProperty, button.answer);
    }
    box.setDefaultButton(made[standard]);
    if (buttons.size() == 1) box.setEscapeButton(made[0]);
    for (size_t i = 0; i < buttons.size(); ++i)
        if (buttons[i].answer == IDCANCEL) box.setEscapeButton(made[i]);
    KeepShortLinesWhole(box);
    std::optional<ClickBelow> clickBelow;
    if (next) {
        box.setModal(false); // else the toolkit drops the letters and clicks that come to the window below
        clickBelow.emplace(box, *next);
    }
    TypedOn typedOn(cause, box, next);
    if (cause != Cause::Command || buttons.size() > 1) { // what its user has caused, and has one answer, may go
        typedOn.setParent(&box);
        box.installEventFilter(&typedOn);
        for (QWidget* child : box.findChildren<QWidget*>()) child->installEventFilter(&typedOn); // a click on the text takes the keys
    }
    if (answered) { // unseen; it takes its size only when it is shown
        box.setAttribute(Qt::WA_DontShowOnScreen);
        box.show();
    } else {
        RunToolkitDialog(box);
    }
    gallery::Keep(box, "box " + text);
    for (size_t i = 0; i < buttons.size(); ++i)
        if (box.clickedButton() == made[i]) return buttons[i].answer;
    return answer;
}

int Show(const std::string& text, UINT type, const std::string& caption) { return ShowBox(text, type, caption); }

std::vector<DisplayDetails> ListDisplays() {
    std::vector<DisplayDetails> list;
    for (const QScreen* screen : QApplication::screens()) {
        const QSize size = screen->size() * screen->devicePixelRatio();
        list.push_back({size.width(), size.height(), screen->depth(), FromQt(screen->name()),
                        FromQt((screen->manufacturer() + QLatin1Char(' ') + screen->model()).trimmed())});
    }
    return list;
}

} // namespace

void StartMessageBoxes() {
    SetScreenServices({Show, [](UINT) { QApplication::beep(); }, ListDisplays});
}

void ShowNotice(const std::string& text, const std::string& caption) { ShowBox(text, MB_ICONEXCLAMATION, caption, Cause::Unasked); }
TypedEntry ShowUnknownEntry(const std::string& text) {
    NextEntry next;
    ShowBox(text, MB_ICONEXCLAMATION, "", Cause::Unasked, &next);
    return next.Typed();
}

static void PressThere(int key, const QString& text) {
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        QWidget* window = NextWithKeys(); // a letter may lead on to another box
        if (!window) return;
        QKeyEvent event(type, key, Qt::NoModifier, text);
        QCoreApplication::sendEvent(window->focusWidget() ? window->focusWidget() : window, &event);
    }
}

void TypeOn(const TypedEntry& entry) {
    for (const QChar letter : ToQt(entry.text)) PressThere(letter.toUpper().unicode(), letter);
    if (entry.isEntered) PressThere(Qt::Key_Return, QStringLiteral("\r"));
}

void ShowRefusal(const std::string& text) { ShowBox(text, MB_ICONEXCLAMATION, "", Cause::Entry); }
