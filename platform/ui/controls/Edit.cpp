#include "platform/ui/include/Edit.h"

#include "platform/core/include/Characters.h"
#include "platform/core/include/TypedNumber.h"
#include "platform/qt.h"
#include "platform/ui/controls/EditPeer.h"

#include <QScrollBar>

#include <algorithm>

std::unique_ptr<WindowPeer> CEdit::MakePeer(const CREATESTRUCT&) { return std::make_unique<EditPeer>(*this); }

bool CEdit::Create(DWORD style, const CRect& rect, CWnd* parent, UINT id) {
    return CWnd::Create("Edit", "", style | WS_CHILD, rect, parent, id);
}

// One of the two widgets, or neither without a window.
static QLineEdit* Line(const CEdit& edit) {
    auto* peer = PeerOf<EditPeer>(edit);
    return peer ? peer->Line() : nullptr;
}
static QPlainTextEdit* Area(const CEdit& edit) {
    auto* peer = PeerOf<EditPeer>(edit);
    return peer ? peer->Area() : nullptr;
}

void CEdit::SetSel(int start, int end, BOOL noScroll) {
    if (QLineEdit* line = Line(*this)) {
        const auto* peer = PeerOf<EditPeer>(*this);
        const int last = end < 0 ? int(line->text().size()) : peer->ToDocument(end);
        if (start < 0) return line->deselect();
        start = peer->ToDocument(start);
        if (start == last) return line->setCursorPosition(start);
        line->setSelection(std::min(start, last), std::abs(last - start));
    } else if (QPlainTextEdit* area = Area(*this)) {
        auto* peer = PeerOf<EditPeer>(*this);
        QTextCursor cursor = area->textCursor();
        if (start < 0)
            cursor.clearSelection();
        else {
            cursor.setPosition(peer->ToDocument(start));
            if (end < 0)
                cursor.movePosition(QTextCursor::End, QTextCursor::KeepAnchor);
            else
                cursor.setPosition(peer->ToDocument(end), QTextCursor::KeepAnchor);
        }
        const int top = area->verticalScrollBar()->value();
        area->setTextCursor(cursor);
        if (noScroll) area->verticalScrollBar()->setValue(top);
    }
}

void CEdit::GetSel(int& start, int& end) const {
    start = end = 0;
    if (QLineEdit* line = Line(*this)) {
        const auto* peer = PeerOf<EditPeer>(*this);
        const int first = line->hasSelectedText() ? line->selectionStart() : line->cursorPosition();
        start = peer->FromDocument(first);
        end = peer->FromDocument(first + int(line->selectedText().size()));
    } else if (QPlainTextEdit* area = Area(*this)) {
        auto* peer = PeerOf<EditPeer>(*this);
        start = peer->FromDocument(area->textCursor().selectionStart());
        end = peer->FromDocument(area->textCursor().selectionEnd());
    }
}

void CEdit::ReplaceSel(const std::string& text, BOOL) {
    auto* peer = PeerOf<EditPeer>(*this);
    if (!peer) return;
    if (QLineEdit* line = peer->Line()) {
        const int longest = int(GetWindowText().size() + text.size());
        if (longest > line->maxLength()) { // which would lose the selection
            int start, end;
            GetSel(start, end);
            line->setMaxLength(longest);
            SetSel(start, end);
        }
    }
    std::string lines = text;
    std::erase(lines, '\r');
    peer->InsertTyped(ToQt(lines));
}

void CEdit::SetLimitText(UINT max) {
    if (auto* peer = PeerOf<EditPeer>(*this)) peer->SetLimit(int(max));
}

bool CEdit::GetModify() const { return Line(*this) ? Line(*this)->isModified() : Area(*this) && Area(*this)->document()->isModified(); }
void CEdit::SetModify(BOOL modified) {
    if (Line(*this))
        Line(*this)->setModified(modified);
    else if (Area(*this))
        Area(*this)->document()->setModified(modified);
}

void CEdit::Cut() {
    if (Line(*this))
        Line(*this)->cut();
    else if (Area(*this))
        Area(*this)->cut();
}
void CEdit::Copy() {
    if (Line(*this))
        Line(*this)->copy();
    else if (Area(*this))
        Area(*this)->copy();
}
void CEdit::Paste() {
    if (Line(*this))
        Line(*this)->paste();
    else if (Area(*this))
        Area(*this)->paste();
}
void CEdit::Clear() {
    if (auto* peer = PeerOf<EditPeer>(*this)) peer->InsertTyped(QString());
}

bool CEdit::CanUndo() const {
    return Line(*this) ? Line(*this)->isUndoAvailable() : Area(*this) && Area(*this)->document()->isUndoAvailable();
}
bool CEdit::Undo() {
    if (!CanUndo()) return false;
    if (Line(*this))
        Line(*this)->undo();
    else
        Area(*this)->undo();
    return true;
}

// ---- Lines as they are shown: long ones may be broken

int CEdit::GetLineCount() const { return Area(*this) ? Area(*this)->document()->lineCount() : 1; }

int CEdit::GetFirstVisibleLine() const { return Area(*this) ? Area(*this)->verticalScrollBar()->value() : 0; }

void CEdit::LineScroll(int lines, int characters) {
    QPlainTextEdit* area = Area(*this);
    if (!area) return;
    area->verticalScrollBar()->setValue(area->verticalScrollBar()->value() + lines);
    area->horizontalScrollBar()->setValue(area->horizontalScrollBar()->value() + characters * area->fontMetrics().averageCharWidth());
}

// ---- Decimal numbers

void CFloatEdit::OnChar(UINT character, UINT repeat, UINT flags) {
    constexpr size_t kMostDecimals = 4;
    int start = 0, end = 0;
    GetSel(start, end);
    if (character == '-') {
        if (CWnd* parent = GetParent()) parent->PostMessage(WM_USER + 229, WPARAM(start));
        return;
    }
    if (IsDigit(character)) {
        std::string text = GetWindowText();
        text.replace(size_t(start), size_t(end - start), 1, char(character));
        const size_t point = text.find_first_of(DesktopMarks() == NumberMarks::Comma ? ".," : ".");
        if (point != std::string::npos && text.size() - point - 1 > kMostDecimals) return;
    }
    CEdit::OnChar(character, repeat, flags);
}
