#include "platform/ui/controls/EditPeer.h"

#include "platform/core/include/Letters.h"
#include "platform/qt.h"
#include "platform/ui/controls/SpinPeer.h"
#include "platform/ui/include/Clipboard.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/window/LayerMessages.h"

#include <QApplication>
#include <QClipboard>
#include <QDropEvent>
#include <QMimeData>
#include <QTextBlock>
#include <QTextDocumentFragment>
#include <QTimer>
#include <QValidator>

#include <algorithm>
#include <functional>

static int LengthOf(const QString& text) { return int(FromQt(text).size()); }

namespace {

// What is typed or pasted takes the case of the field, and must fit as program text, in which some letters are longer than one.
class TypingRules : public QValidator {
public:
    TypingRules(DWORD style, QLineEdit& line) : QValidator(&line), m_line(line), m_style(style) {}
    State validate(QString& text, int&) const override {
        if (m_style & ES_UPPERCASE) text = ToQt(WithPlainLetters(FromQt(text.toUpper()))); // symbols are typed there
        if (m_style & ES_LOWERCASE) text = text.toLower();
        return LengthOf(text) <= m_line.maxLength() ? Acceptable : Invalid;
    }

private:
    QLineEdit& m_line;
    DWORD m_style;
};

// A double click takes a whole price; the toolkit's words end at its point. So does the first click there: he types another one.
class LineField : public QLineEdit {
public:
    LineField(bool dropReplaces, QWidget* parent) : QLineEdit(parent), m_dropReplaces(dropReplaces) {}

protected:
    // The toolkit takes the selection from every field that lacks the focus just after its window got the keys. After a click on the window
    // below, a dialog loses them once more at that moment, and its field would forget what is marked.
    bool event(QEvent* event) override {
        if (event->type() != QEvent::WindowActivate) return QLineEdit::event(event);
        QTimer::singleShot(0, this, [this] {
            if (isActiveWindow() && !hasFocus()) deselect();
        });
        return QWidget::event(event);
    }
    void mouseDoubleClickEvent(QMouseEvent* event) override {
        QLineEdit::mouseDoubleClickEvent(event);
        if (HoldsPrice()) selectAll();
    }
    void focusInEvent(QFocusEvent* event) override {
        QLineEdit::focusInEvent(event);
        m_isNew = event->reason() != Qt::PopupFocusReason;
    }
    void keyPressEvent(QKeyEvent* event) override {
        m_isNew = false;
        if (!event->text().isEmpty() && std::exchange(m_isDropped, false) && event->text() == QLatin1String(",")) end(false);
        const bool pastesNothing = event->matches(QKeySequence::Paste) && GetCopiedText().empty(); // a picture is copied
        if (!pastesNothing) QLineEdit::keyPressEvent(event);                                       // else what is marked would go
    }
    void mouseReleaseEvent(QMouseEvent* event) override {
        const bool isPasted =
            event->button() == Qt::MiddleButton && !QApplication::clipboard()->text(QClipboard::Selection).isEmpty() && m_dropReplaces;
        if (isPasted) clear();
        QLineEdit::mouseReleaseEvent(event);
        if (isPasted) MarkDropped();
        if (std::exchange(m_isNew, false) && !hasSelectedText() && HoldsPrice()) selectAll();
    }
    void dropEvent(QDropEvent* event) override {
        if (!m_dropReplaces || event->source() == this) return QLineEdit::dropEvent(event); // its own text can be moved within it
        WindowPeer::Of(this)->Wnd().SetFocus(); // also in a dialog, while the window with the dragged row has the keys
        clear();
        QLineEdit::dropEvent(event);
        MarkDropped();
    }

private:
    void MarkDropped() {
        selectAll(); // another symbol takes its place, and an interval goes behind it
        m_isDropped = true;
    }
    bool HoldsPrice() const {
        const QString shown = text();
        return std::ranges::all_of(shown, [](QChar c) { return QStringLiteral("0123456789.,'/+-* ").contains(c); });
    }
    const bool m_dropReplaces;
    bool m_isNew = false;     // it has the keys, and nothing was typed or clicked there since
    bool m_isDropped = false; // all that it holds, and nothing was typed since
};

// Asks before it takes in what is pasted or dropped.
class TextArea : public QPlainTextEdit {
public:
    TextArea(std::function<bool(int)> hasRoom, QWidget* parent) : QPlainTextEdit(parent), m_hasRoom(std::move(hasRoom)) {}
    void insertFromMimeData(const QMimeData* source) override {
        if (m_hasRoom(LengthOf(source->text()))) QPlainTextEdit::insertFromMimeData(source);
    }

private:
    std::function<bool(int)> m_hasRoom;
};

std::string WithLineEnds(const QString& text) {
    std::string plain = FromQt(text), result;
    result.reserve(plain.size() + 16);
    for (char c : plain) {
        if (c == '\n') result += '\r';
        result += c;
    }
    return result;
}

} // namespace

QWidget* EditPeer::MakeWidget(const CREATESTRUCT& create, QWidget* parent) {
    const bool framed = (create.style & WS_BORDER) || (create.dwExStyle & WS_EX_CLIENTEDGE);
    if (style & ES_MULTILINE) {
        auto* area = new TextArea([this](int length) { return HasRoom(length) || (Notify(EN_MAXTEXT), false); }, parent);
        area->setFrameShape(framed ? QFrame::StyledPanel : QFrame::NoFrame);
        area->setTabChangesFocus(true);
        area->setUndoRedoEnabled(true);
        area->setLineWrapMode(style & ES_AUTOHSCROLL ? QPlainTextEdit::NoWrap : QPlainTextEdit::WidgetWidth);
        if (!(style & WS_HSCROLL)) area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        if (!(style & WS_VSCROLL)) area->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        if (!framed || !(style & WS_VSCROLL)) area->document()->setDocumentMargin(1); // editors that grow with their text
        area->setReadOnly(style & ES_READONLY);
        QObject::connect(area, &QPlainTextEdit::textChanged, [this] { Changed(); });
        return area;
    }
    auto* line = new LineField(style & ES_DROPREPLACES, parent);
    line->setFrame(framed);
    line->setReadOnly(style & ES_READONLY);
    line->setContextMenuPolicy(Qt::DefaultContextMenu);
    line->setMaxLength(m_limit);
    line->setAlignment((style & ES_RIGHT ? Qt::AlignRight : style & ES_CENTER ? Qt::AlignHCenter : Qt::AlignLeft) | Qt::AlignVCenter);
    if (style & ES_PASSWORD) line->setEchoMode(QLineEdit::Password);
    line->setValidator(new TypingRules(style, *line));
    QObject::connect(line, &QLineEdit::textChanged, [this] { Changed(); });
    return line;
}

void EditPeer::StyleChanged(DWORD old) {
    if (!((old ^ style) & ES_READONLY)) return;
    if (Line()) Line()->setReadOnly(style & ES_READONLY);
    if (Area()) Area()->setReadOnly(style & ES_READONLY);
    ColorsChanged();
}

void EditPeer::Changed() {
    if (Notify(EN_UPDATE)) Notify(EN_CHANGE);
}

std::string EditPeer::Text() const { return Line() ? FromQt(Line()->text()) : Area() ? WithLineEnds(Area()->toPlainText()) : ""; }

void EditPeer::SetText(const std::string& text) {
    if (text == Text()) return;
    if (Line()) {
        Line()->setMaxLength(std::max(m_limit, int(text.size()))); // only the user is limited
        Line()->setText(ToQt(text));
        if (Line() && !Line()->hasFocus()) Line()->setCursorPosition(0);
    } else if (Area()) {
        std::string lines;
        for (size_t i = 0; i < text.size(); ++i)
            if (text[i] != '\r' || (i + 1 < text.size() && text[i + 1] != '\n')) lines += text[i] == '\r' ? '\n' : text[i];
        Area()->setPlainText(ToQt(lines));
    }
}

void EditPeer::SetLimit(int characters) {
    m_limit = characters > 0 ? characters : INT32_MAX;
    if (Line()) Line()->setMaxLength(std::max(m_limit, LengthOf(Line()->text())));
}

int EditPeer::ToDocument(int index) const {
    if (index < 0) return index;
    const auto lettersIn = [](const QString& text, int bytes) { return int(To16(WholeLetters(FromQt(text), size_t(bytes))).size()); };
    if (Line()) return lettersIn(Line()->text(), index);
    if (!Area()) return index;
    constexpr int kLineEnd = 2;
    for (QTextBlock block = Area()->document()->begin(); block.isValid(); block = block.next()) {
        const QString text = block.text();
        const int length = LengthOf(text);
        if (index <= length) return block.position() + lettersIn(text, std::max(index, 0));
        index -= length + kLineEnd;
    }
    return Area()->document()->characterCount() - 1;
}

int EditPeer::FromDocument(int position) const {
    if (Line()) return LengthOf(Line()->text().left(position));
    return Area() ? LengthOf(Area()->toPlainText().left(position)) + Area()->document()->findBlock(position).blockNumber() : position;
}

void EditPeer::InsertTyped(const QString& text) {
    if (Line())
        Line()->insert(text);
    else if (Area())
        Area()->insertPlainText(text);
}

bool EditPeer::HasRoom(int length) const {
    const int rest = Line()   ? LengthOf(Line()->text()) - LengthOf(Line()->selectedText())
                     : Area() ? LengthOf(Area()->toPlainText()) - LengthOf(Area()->textCursor().selection().toPlainText())
                              : 0;
    return rest <= m_limit - length;
}

bool EditPeer::Refuses(UINT character) {
    if (character >= 32 && character != 127) {
        const HWND self = m_handle;
        auto* edit = dynamic_cast<CEdit*>(&Wnd());
        if (edit && !edit->AcceptChar(character)) return true;
        if (Of(self) != this) return true;
        if (!HasRoom(int(LetterOf(character).size())) && !(style & ES_READONLY)) return Notify(EN_MAXTEXT), true;
    }
    return false;
}

LRESULT EditPeer::Default(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_CHAR:
        if (Refuses(UINT(wParam))) return 0;
        break;
    case WM_KEYDOWN:
        if (wParam == VK_UP || wParam == VK_DOWN)
            if (auto* arrows = dynamic_cast<SpinPeer*>(Of(spin)); arrows && (arrows->style & UDS_ARROWKEYS)) {
                arrows->Step(wParam == VK_UP ? 1 : -1);
                return 0;
            }
        break;
    case WM_LBUTTONDOWN: m_isClicked = true; break;
    case WM_MOUSEWHEEL: // what he has typed stays, and what a dialog shows that has just opened under the wheel
        if (auto* arrows = dynamic_cast<SpinPeer*>(Of(spin));
            arrows && Line() && Line()->hasFocus() && m_isClicked && !Line()->isModified() && int16_t(HIWORD(wParam))) {
            arrows->Step(int16_t(HIWORD(wParam)) > 0 ? 1 : -1);
            return TRUE;
        }
        break;
    case WM_GETDLGCODE: return (style & ES_MULTILINE) && wParam != VK_ESCAPE ? DLGC_WANTALLKEYS | DLGC_WANTARROWS : DLGC_WANTARROWS;
    case WM_SETFOCUS:
    case WM_KILLFOCUS: {
        const HWND self = m_handle;
        if (message == WM_KILLFOCUS) m_isClicked = false;
        ControlPeer::Default(message, wParam, lParam);
        if (Of(self) == this) Notify(message == WM_SETFOCUS ? EN_SETFOCUS : EN_KILLFOCUS);
        return 0;
    }
    case EM_SETSEL: static_cast<CEdit&>(Wnd()).SetSel(int(wParam), int(lParam)); return 0;
    }
    return ControlPeer::Default(message, wParam, lParam);
}
