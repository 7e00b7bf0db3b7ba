// What is typed or pasted into a quote sheet: symbols, lists of them, headings and comments.
#include "platform/core/include/Letters.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/Clipboard.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/quotes/PositionDialog.h"
#include "ravolt/sheet/QuoteView.h"
#include "ravolt/sheet/SheetFiles.h"

#include <algorithm>

namespace {

// On the clipboard it is the symbol, and on a second line the cell that he had clicked, if that was another one.
struct CopiedRow {
    std::string symbol;
    std::optional<std::string> cell; // a position's is empty
};

std::string TextOf(const CopiedRow& row) { return row.symbol + (row.cell ? '\n' + *row.cell : ""); }

CopiedRow ReadCopiedRow(const std::string& text) {
    const size_t end = text.find('\n');
    return {text.substr(0, end), end == text.npos ? std::nullopt : std::optional(text.substr(end + 1))};
}

} // namespace

// A comment stays, whatever ends its editor.
bool EQuoteView::OnTyped(const std::string& text) {
    QuoteRecord* row = m_rows.At(CursorLine());
    if (m_editedField == Snap::Symbol || !row) return false;
    if (row->IsSum() || row->GetComment(m_editedField) == text) return true;
    row->SetComment(m_editedField, text);
    m_meaning.NoteComment(row);
    HoldOrder(kNextEntryMs);
    m_resortNeeded |= m_order.field == m_editedField;
    RefreshLine(CursorLine());
    Frame().MarkWorkspaceDirty();
    return true;
}

SheetRows::Row EQuoteView::MakeTypedRow(const std::string& typed) {
    if (typed.starts_with('#')) return m_rows.MakeDivider(typed);
    const std::string text = Upper(Trim(typed));
    if (SheetRows::Row sum = m_rows.MakeSum(text)) return sum;
    return m_rows.Make(Upper(Trim(Frame().TranslateSymbol(text))));
}

// A gap in a sorted sheet would be sorted behind the last row.
int EQuoteView::WithoutGap(int line) const { return m_order.sorted ? std::min(line, m_rows.Count()) : line; }

bool EQuoteView::StoreTypedSymbol(const std::string& typed) {
    const RowHold hold(*this);
    const int line = WithoutGap(CursorLine());
    const QuoteRecord* old = m_rows.At(line);
    const bool staysDivider = old && old->Kind() == QuoteRowKind::Divider && !typed.starts_with('#');
    SheetRows::Row row = MakeTypedRow(staysDivider ? '#' + typed : typed);
    if (row && row->IsQuote()) {
        const std::string text = Upper(Trim(typed));
        const bool isNumber = IsNumber(text);                                             // an interval, for the charts
        if (isNumber || (Frame().IsReady() && !m_rows.IsReleased() && !row->Restore())) { // ^GSPC, which no market can have
            const std::string refusal = text + (isNumber ? " is no symbol." : " not found.");
            MessageBeep();
            Frame().SetNote(refusal, this);
            if (isNumber) return false;
            DoubtCursor(Doubt::NotFound);
            Frame().KeepRefusal(refusal);
            return false;
        }
    }
    if (row && old && row->Kind() == old->Kind()) {
        if (row->IsQuote()) row->Restore(); // a known symbol then tells its exchange
        const bool isSame = row->IsQuote() ? IsSameSymbol(row->GetExpr(true), old->GetExpr(true)) || old->IsOption(row->GetExpr())
                                           : row->Label() == old->Label();
        if (isSame) {
            if (!old->HasExpired() || old->GetPosition().IsHeld()) return true;
            row->CopyEntries(*old); // the next contract of that name
        }
        if (!row->IsQuote()) row->m_colors = old->m_colors;
    }
    if (const std::string entries = old ? old->NameEntries() : ""; !entries.empty()) {
        const bool mayKeep = row && row->IsQuote() && old->IsQuote();
        const int answer = mayKeep ? AskToKeepEntries(*this, *old, *row) : AgreesToLose(entries) ? IDNO : IDCANCEL;
        if (answer == IDCANCEL || m_rows.At(line) != old) return false;
        if (answer == IDYES) row->CopyEntries(*old);
    }
    SheetRows::Row known = row && row->IsQuote() && old && old->IsQuote() ? KnownStock(*old) : nullptr;
    const QuoteRecord* typedRow = row.get();
    const bool clears = !row;
    if (clears && old) StopSorting(); // or the next sort would take the empty line from under him
    if (m_rows.Put(line, std::move(row))) {
        if (known) m_replaced.push_back({std::move(known), typedRow});
        RowsChanged();
        SetCurrentRow(line, true);
    } else if (!clears)
        MessageBeep();
    return true;
}

// A copy of the row, or of the one whose place it has taken while nobody knows its symbol yet.
SheetRows::Row EQuoteView::KnownStock(const QuoteRecord& row) {
    if (const auto replaced = std::ranges::find(m_replaced, &row, &Replaced::by); replaced != m_replaced.end()) {
        SheetRows::Row stock = std::move(replaced->stock);
        m_replaced.erase(replaced);
        return stock;
    }
    if (row.HasExpired()) return nullptr;
    SheetRows::Row stock = m_rows.Make(row.GetExpr(true));
    stock->CopyEntries(row);
    stock->KeepPosition(row);
    return stock;
}

// The market answers a moment later that it doesn't know a symbol.
void EQuoteView::TakeBackUnknown() {
    const auto status = [this](const Replaced& replaced) {
        const SnapshotSet* set = m_rows.LineOf(replaced.by) >= 0 ? replaced.by->GetSet() : nullptr;
        return set ? set->GetSymbolStatus() : SymbolStatus::Known;
    };
    if (m_replaced.empty() || IsRowInUse()) return;
    std::erase_if(m_replaced, [&](const Replaced& replaced) { return status(replaced) == SymbolStatus::Known; });
    const auto unknown = std::ranges::find(m_replaced, SymbolStatus::NotFound, status);
    if (unknown == m_replaced.end()) return;
    const int line = m_rows.LineOf(unknown->by);
    const std::string refusal = Format("%s not found, so %s stays.", unknown->by->GetExpr(), unknown->stock->GetExpr());
    if (unknown->by->HasComments()) unknown->stock->SplitComments(unknown->by->JoinComments('\n', false), '\n', false); // written since
    const bool isBack = m_rows.Put(line, std::move(unknown->stock));
    m_replaced.erase(unknown);
    if (!isBack) return;
    RowsChanged();
    DoubtCursor(Doubt::NotFound);
    Frame().SetNote(refusal, this);
}

PastedSymbols EQuoteView::ReadPasted(const std::string& text) {
    std::vector<std::string> lines = SplitListLines(text).value_or(std::vector{text});
    const auto isFilled = [](const std::string& line) { return !Trim(line).empty(); };
    lines.erase(std::find_if(lines.rbegin(), lines.rend(), isFilled).base(), lines.end()); // mails and pages leave some around it
    lines.erase(lines.begin(), std::ranges::find_if(lines, isFilled));
    PastedSymbols pasted = ReadPastedSymbols(lines);
    for (std::string& line : pasted.lines) line.resize(WholeLetters(line, kMostTyped).size());
    return pasted;
}

void EQuoteView::TellLeftOut(const PastedSymbols& pasted) {
    if (pasted.leftOut.empty() || Frame().HasNote(this)) return; // a symbol that was not found has been told
    const char* reason = pasted.hasFormulas ? " A quote sheet takes symbols, no formulas." : "";
    std::vector<std::string> names = pasted.leftOut; // numbers are mostly positions, which nobody misses
    std::ranges::stable_partition(names, [](const std::string& name) { return Lower(name) != Upper(name); });
    Frame().SetNote(Format("Symbols taken: %d. Left out:%s%s", pasted.lines.size(), FirstNames(names), reason), this);
}

void EQuoteView::InsertRows(int line, std::vector<SheetRows::Row> rows, bool sorts) {
    line = WithoutGap(line);
    const QuoteRecord* chosen = m_rows.At(CursorLine());
    const int next = line + int(rows.size()); // empty again
    const QuoteRecord* last = rows.empty() ? nullptr : rows.back().get();
    m_rows.Insert(line, std::move(rows));
    MoveCursorAlong(chosen ? m_rows.LineOf(chosen) : next);
    RowsChanged(IsCursorLatest()); // behind a symbol that he has typed since he asked for them, that stays in the bar
    if (sorts) SortRows();
    if (chosen) DoubtCursor(Doubt::NewRows);
    RevealCursor(CursorLine());
    ShowAdded(last);
}

// A sort takes it to its place, and once more when its quote is there.
void EQuoteView::ShowAdded(const QuoteRecord* row) {
    m_added = row;
    if (const int line = m_rows.LineOf(row); line >= 0) ScrollTo(std::clamp(TopLine(), line - std::max(VisibleLines(), 1) + 1, line));
}

void EQuoteView::InsertLines(int line, std::span<const std::string> texts, bool sorts) {
    std::vector<SheetRows::Row> rows;
    for (const std::string& text : texts) rows.push_back(MakeTypedRow(text));
    InsertRows(line, std::move(rows), sorts);
}

// Several words that are no list, no formula and no known name. They are meant for a comment, though some may be stocks.
static bool IsRemark(const std::string& text, const PastedSymbols& pasted) {
    const std::string typed = Upper(Trim(text));
    const auto isWords = [](const std::string& field) {
        return field.find(' ') != field.npos && field.find_first_of("0123456789") == field.npos;
    };
    if (typed.find(' ') == typed.npos || typed.find_first_of("\t\n") != typed.npos || pasted.hasFormulas) return false;
    if (IsOrder(typed)) return true; // "buy it", though BUY may have a contract IT
    if (typed.find_first_of(",;") != typed.npos) return std::ranges::any_of(pasted.leftOut, isWords);
    return pasted.lines.size() + pasted.leftOut.size() > 1 || (!LooksLikeSymbol(typed) && Frame().TranslateSymbol(typed) == typed);
}

// A list that was copied in another program fills the lines below too. Answers how many; nothing when the user keeps what is there.
std::optional<int> EQuoteView::StoreTypedLines(const std::string& text) {
    const QuoteRecord* old = m_rows.At(CursorLine());
    const auto pending = std::ranges::find(m_replaced, old, &Replaced::by);
    const QuoteRecord* stock = pending != m_replaced.end() ? pending->stock.get() : CurrentQuote();
    const std::string replaced = stock ? stock->GetExpr() : "";
    const bool isDivider = text.starts_with('#') || (old && old->Kind() == QuoteRowKind::Divider);
    const PastedSymbols pasted = isDivider && text.find('\n') == std::string::npos ? PastedSymbols{.lines = {text}} : ReadPasted(text);
    const std::vector<std::string>& lines = pasted.lines;
    if (!replaced.empty() && !isDivider && IsRemark(text, pasted)) {
        MessageBeep();
        Frame().SetNote(Format("\"%s\" isn't one symbol, so %s stays.", text, replaced), this);
        return 0;
    }
    const bool isTotal = !isDivider && lines.size() == 1 && Upper(Trim(lines.front())) == Upper(kTotalWord);
    if (isTotal && NameAtCursor() != kTotalWord && GoToTotal()) return {};
    if ((!lines.empty() || text.empty()) && !StoreTypedSymbol(lines.empty() ? "" : lines.front())) return {};
    if (lines.size() > 1) InsertLines(CursorLine() + 1, std::span(lines).subspan(1), m_order.field != m_editedField); // else OnEdited does
    TellLeftOut(pasted);
    const QuoteRecord* row = m_rows.At(CursorLine());
    const std::string name = !row ? "" : row->IsQuote() ? row->GetExpr() : row->Label();
    if (!replaced.empty() && !name.empty() && name != replaced && !Frame().HasNote(this))
        Frame().SetNote(Format("%s has taken the place of %s.", name, replaced), this);
    return std::max(int(lines.size()) - 1, 0);
}

// Without the editor, a list comes above the chosen line, and a text into the comment that he has clicked.
void EQuoteView::Paste() {
    const auto onOneLine = [](std::string note) {
        std::erase(note, '\r');
        std::ranges::replace(note, '\n', ' ');
        std::ranges::replace(note, '\t', ' ');
        return note;
    };
    const CopiedRow row = ReadCopiedRow(GetPictureSubject());
    const bool takesCell = CurrentQuote() && (IsCommentClicked() || IsPositionField(m_editedField));
    const std::string text = row.symbol.empty() ? GetCopiedText()
                             : takesCell        ? row.cell.value_or(row.symbol)
                                                : row.symbol,
                      comment = Trim(text);
    if (comment.empty()) return;
    if (CurrentQuote() && IsPositionField(m_editedField) && std::ranges::all_of(Split(comment, '\n', false), IsNumber))
        return Frame().SetNote("F2 or a double click enters a position.", this); // some markets have numbers for symbols
    const bool isTable = comment.find('\t') != comment.npos;
    const bool isNews = std::ranges::all_of(Split(comment, '\n', false), IsHeadline);
    const bool isList = !isNews && comment.find('\n') != comment.npos && (isTable || comment.find(' ') == comment.npos);
    if (!isList && IsCommentClicked()) // also when he has looked up a symbol since
        PasteComment(onOneLine(comment));
    else
        PasteSymbols(text);
}

std::string EQuoteView::TextToCopy() const {
    const QuoteRecord* row = IsCursorPlaced() ? m_rows.QuoteAt(CursorLine()) : nullptr;
    if (!row) return "";
    CopiedRow copied{.symbol = row->GetExpr()};
    if (IsCommentClicked())
        copied.cell = row->GetComment(m_editedField);
    else if (IsPositionField(m_editedField))
        copied.cell = "";
    return TextOf(copied);
}

void EQuoteView::PasteComment(const std::string& text) {
    const RowHold hold(*this);
    const QuoteRecord* row = m_rows.At(CursorLine());
    const std::string old = row->GetComment(m_editedField);
    const std::string question = Format("Replace the comment on %s?\n\nNow: %s\nThen: %s", NameAtCursor(), old, text);
    const bool mayGo = old.empty() || old == text || MessageBox(question, "", MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) == IDYES;
    if (mayGo && m_rows.At(CursorLine()) == row) OnTyped(std::string(WholeLetters(text, kMostTyped)));
}

void EQuoteView::PasteSymbols(const std::string& text) {
    if (RefusesImport()) return;
    const PastedSymbols pasted = ReadPasted(text);
    if (!pasted.lines.empty()) {
        SetCursorLine(CursorLine());
        MoveRows([&] { InsertLines(CursorLine(), pasted.lines); }, true);
    }
    TellLeftOut(pasted);
}

bool EQuoteView::OnEdited(const std::string& text, UINT key) {
    const int first = WithoutGap(CursorLine());
    int line = first;
    if (m_editedField != Snap::Symbol && key == VK_RETURN && m_nextLine >= 0) return GoOn(m_nextLine), true;
    if (m_editedField == Snap::Symbol) {
        const std::optional<int> more = StoreTypedLines(text);
        if (!more) return false;
        line += *more;
    }
    // What he enters next, for the symbol that he has just typed, must not go to the stock below.
    const bool stays = key == VK_RETURN && (m_editedField != Snap::Symbol || text.empty() || m_rows.At(line + 1));
    const QuoteRecord* written = m_rows.QuoteAt(line);
    SetCurrentRow(WithoutGap(line + (key == VK_UP ? -1 : stays ? 0 : 1)), line > first); // of several the charts show the last
    if (m_editedField == Snap::Symbol && !stays && !m_rows.At(CursorLine())) {
        m_nextLine = CursorLine();
        m_meaning.NoteSymbol(written);
    }
    if (m_order.field == m_editedField) {
        if (m_rows.At(CursorLine()))
            HoldOrder(kNextEntryMs);
        else
            SortRows(); // below the last he adds more
    }
    if (const QuoteRecord* row = CurrentQuote()) // behind the typed one, which is still to be shown
        Frame().ShowExpressionInToolbar(row->GetExpr(), {.posted = true, .lastDay = row->StoredLastDay()});
    return true;
}
