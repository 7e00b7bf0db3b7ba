// Keys and the mouse in a quote sheet.
#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Clipboard.h"
#include "platform/ui/include/Notice.h"
#include "ravolt/alerts/AlarmList.h"
#include "ravolt/base/AlarmPreset.h"
#include "ravolt/base/BeginsSymbol.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/quotes/FieldMenu.h"
#include "ravolt/quotes/PositionDialog.h"
#include "ravolt/sheet/QuoteView.h"
#include "ravolt/sheet/SheetCommands.h"
#include "ravolt/sheet/SheetFiles.h"

#include <algorithm>

constexpr size_t kLongestSymbol = 255;
constexpr UINT kMostPasted = 1 << 20; // room for the longest list
constexpr char kNoComment[] = "A total has no comments.";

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

void EQuoteView::SetCurrentRow(int line, bool link) {
    SetCursorLine(std::max(line, 0));
    const QuoteRecord* row = link ? CurrentQuote() : nullptr;
    if (!row) return;
    Frame().PutToolAway(); // on the chart he looks at next he neither draws nor writes
    char text[260] = {};
    row->GetExpr().copy(text, sizeof text - 1);
    if (Globals().m_LogonSettings.UseZentrik && pArkwellClient) pArkwellClient->SetParam(Param::TranslateSymbol, text);
    Frame().ShowExpressionInToolbar(text, {.apply = true, .posted = true, .lastDay = row->StoredLastDay()});
}

// ---- Keys

// Behind the deletion of the last row he hasn't chosen the free line that comes up.
bool EQuoteView::IsFreeLineMeant() const { return !m_rows.At(CursorLine()) && (!HasComeUp() || !m_rows.Count()); }

bool EQuoteView::IsFramedMeant() const {
    return m_rows.At(CursorLine()) ? GridView::IsFramedMeant() : IsEditing() || (GetFocus() == this && IsFreeLineMeant());
}

// Behind Show Symbol in a dialog it would take that symbol away again.
bool EQuoteView::IsMeantForDialog() const {
    const CWnd* pressed = IsCursorLatest() ? nullptr : PressedWindow();
    return pressed && pressed->GetTopLevelParent() != Frame().GetFrameWindow();
}

void EQuoteView::OnKeyDown(UINT key, UINT repeat, UINT flags) {
    constexpr UINT kF2 = VK_F1 + 1;
    if (IsEditing()) {
        GridView::OnKeyDown(key, repeat, flags);
        if (key == VK_ESCAPE) GoOn(m_nextLine);
        return;
    }
    constexpr uint64_t kLookMs = 5000; // at each row's charts
    if (key == VK_SPACE || key == VK_UP || key == VK_DOWN) HoldOrder(kLookMs);
    switch (key) {
    case VK_RETURN:
    case VK_SPACE: {
        const LastTouch before = Touch();
        const bool mayBeForNotice = DoubtOfKey() == Doubt::Notice;
        const int step = key == VK_RETURN ? 0 : IsKeyPressed(VK_SHIFT) ? -1 : 1;
        if (step || !IsMeantForDialog()) SetCurrentRow(step ? LineBeside(step) : CursorLine(), true);
        if (mayBeForNotice) TakeTouchBack(before); // and the next key, too
        return;
    }
    case VK_INSERT: return HoveredColumn() >= 0 ? InsertColumn(HoveredColumn()) : InsertRow("");
    case VK_DELETE:
        if (flags & KF_REPEAT) return; // there is no way back for the next rows
        if (HoveredColumn() >= 0) return DeleteColumn(HoveredColumn(), NameAtCursor());
        DoubtCursor(HasJustClosedAlarmList() ? Doubt::AlertList : DoubtOfKey());
        return DeleteRow();
    case kF2: return EditClickedCell();
    default: GridView::OnKeyDown(key, repeat, flags);
    }
}

void EQuoteView::OnChar(UINT character, UINT repeat, UINT flags) {
    if (character == kCtrlV) return Paste();
    if (character == kCtrlX) return Frame().SetNote("A row can't be cut. Ctrl+C copies it, and Delete removes it.", this);
    // Else a symbol for the chart would take a row's place or a divider's text, or be added out of sight.
    const bool isFree = IsFreeLineMeant() || (m_rows.At(CursorLine()) && m_rows.At(CursorLine())->Label() == "#");
    if (character == '#') {
        StopSorting();
        if (!isFree) InsertRow("");
        BeginCellEdit("#");
    } else if (!isFree || (m_hasScrolled && !IsCursorInSight()))
        Frame().ForwardKeyToToolbar(character);
    else if (BeginsSymbol(character))
        BeginCellEdit(LetterOf(character));
    else
        GridView::OnChar(character, repeat, flags);
}

// ---- Editing in place

void EQuoteView::BeginCellEdit(const std::string& first) {
    if (IsEditing()) return;
    KillTimer(kLookTimer);
    const std::string old = NameAtCursor();
    const int column = m_strip.Find(Snap::Symbol);
    m_editedField = Snap::Symbol;
    BeginEdit(CursorLine(), column >= 0 ? column : m_strip.First(), first.empty() ? old : first, first.empty(), kMostPasted);
}

// In other programs a double click opens the stock. Who then looks at its charts types the next one for them, and not in its place.
void EQuoteView::EditClickedSymbol() {
    constexpr UINT kLookMs = 2500;
    BeginCellEdit();
    SetTimer(kLookTimer, kLookMs, [this] {
        KillTimer(kLookTimer);
        if (m_editedField == Snap::Symbol && !IsMenuOpen()) EndUntouchedEdit(); // and not a comment's, which has come since
    });
}

void EQuoteView::BeginCommentEdit(int column) {
    const QuoteRecord* row = m_rows.At(CursorLine());
    if (IsEditing() || !row || row->IsSum()) return; // which shows none
    if (!IsCommentField(m_strip.FieldAt(column))) return;
    MeanField(m_strip.FieldAt(column));
    BeginEdit(CursorLine(), column, row->GetComment(m_editedField), true);
}

// Also one below it, where the arrows have gone since.
bool EQuoteView::IsCommentClicked() const {
    const QuoteRecord* row = m_rows.At(CursorLine());
    return row && row->IsQuote() && IsCommentField(m_editedField) && m_strip.Find(m_editedField) >= 0;
}

// This editor keeps nothing. It takes the words that he may be typing already, which would go to the charts as a symbol.
void EQuoteView::RefuseComment(FieldId field) {
    Frame().SetNote(kNoComment, this);
    MeanField(field);
    BeginEdit(CursorLine(), m_strip.Find(field), kNoComment, true);
}

void EQuoteView::MeanField(FieldId field) {
    m_editedField = m_clickedField = field;
    RepaintFrame();
}

int EQuoteView::EntryColumn() const {
    const QuoteRecord* row = m_rows.At(CursorLine());
    const bool isEntry =
        row && (IsCommentField(m_clickedField) ? row->IsQuote() : IsPositionField(m_clickedField) && row->MayEditPosition());
    return isEntry ? m_strip.Find(m_clickedField) : -1;
}

// What can't be written there leads to the symbol. Comments and positions are those of the stock that the menu's commands mean.
void EQuoteView::EditClickedCell() {
    m_editedField = m_clickedField; // also behind a new symbol or a heading that he has edited on his way down the comments
    const bool isEntry = IsCommentClicked() || (m_strip.Find(m_editedField) >= 0 && IsPositionField(m_editedField));
    const bool meansOther = !IsCursorLatest() && MeantLine() != CursorLine();
    if (isEntry && meansOther && MeantLine() < 0) return ShowNotice(MeantSymbol() + " isn't in this quote sheet.");
    if (IsCommentClicked())
        return meansOther ? EditMeantComment(m_strip.Find(m_editedField)) : BeginCommentEdit(m_strip.Find(m_editedField));
    const QuoteRecord* row = m_rows.At(CursorLine());
    if (row && row->IsSum() && IsCommentField(m_editedField)) return RefuseComment(m_editedField); // it would go itself
    row = m_strip.Find(m_editedField) >= 0 && IsPositionField(m_editedField) ? CurrentQuote() : nullptr;
    if (row && row->MayEditPosition()) return meansOther ? EditMeantPosition() : EditPosition(m_editedField, !IsCursorLatest());
    BeginCellEdit();
}

// A comment stays, whatever ends its editor.
bool EQuoteView::OnTyped(const std::string& text) {
    QuoteRecord* row = m_rows.At(CursorLine());
    if (m_editedField == Snap::Symbol || !row) return false;
    if (row->IsSum() || row->GetComment(m_editedField) == text) return true;
    row->SetComment(m_editedField, text);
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
        m_written = written;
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

// ---- The mouse

void EQuoteView::OnHeaderClick(int column) {
    const FieldId field = m_strip.FieldAt(column);
    m_clickedColumn = column;
    if (m_switches.sortLocked || !FindQuoteField(field).IsSortable()) return;
    if (!m_order.sorted || m_order.field != field)
        ChooseOrder({.sorted = true, .ascending = true, .field = field});
    else
        ChooseOrder({.sorted = m_order.ascending, .ascending = false, .field = field});
}

void EQuoteView::OnLineClick(int line, int column) {
    m_clickedColumn = column;
    MeanField(m_strip.FieldAt(column));
    SetCurrentRow(line, true);
}

void EQuoteView::OnLineDoubleClick(int line, int column) {
    if (IsCursorPlaced()) line = CursorLine(); // a live sort may have moved the row since the first click
    const QuoteRecord* row = m_rows.At(line);
    const FieldId field = m_strip.FieldAt(column);
    if (!row) return;
    SetCursorLine(line);
    m_clickedColumn = column;
    if (IsCommentField(field) && row->IsQuote()) return BeginCommentEdit(column);
    if (IsCommentField(field) && row->IsSum()) return RefuseComment(field);
    // A divider such as "# PAIR IBM 1 XYZ 2" fills the windows that show the legs of a pair, or their ratio.
    if (!row->IsQuote()) return TellViews(Frame().ChildViews(), [request = m_rows.Label(line)](CQView& view) { view.FollowPair(request); });
    const bool isFigure = IsPositionField(field) || FindQuoteField(field).AllowsAlerts(); // a number typed there is no symbol
    if (field == Snap::Symbol || (column == 0 && !isFigure)) return EditClickedSymbol();
    const bool alertAtPrice = (field == Field::Basis || field == Field::Stop) && IsKeyPressed(VK_SHIFT);
    if (IsPositionField(field) && !alertAtPrice) return EditPosition(field);
    AddAlertByDoubleClick(*this);
}

// The column commands mean what he sees himself click, and not what he clicked before he turned to another window.
void EQuoteView::OnActivateView(BOOL activate, CView* active, CView* inactive) {
    GridView::OnActivateView(activate, active, inactive);
    if (!activate) m_clickedColumn = -1;
}

// The menu bar's command leads to the total that exists. A row's menu is about that row.
void EQuoteView::OnInitMenuPopup(CMenu& menu, UINT index, BOOL systemMenu) {
    GridView::OnInitMenuPopup(menu, index, systemMenu);
    if (m_rows.HasTotal()) menu.EnableMenuItem(ID_INSERT_TOTAL, MF_GRAYED);
}

void EQuoteView::RunMenu(CMenu& menu, CPoint screen) {
    const RowHold hold(*this);
    const HWND self = m_hWnd;
    if (const int command = menu.TrackPopupMenu(TPM_RIGHTBUTTON | TPM_RETURNCMD, screen.x, screen.y, this))
        ::SendMessage(self, WM_COMMAND, WPARAM(command));
}

void EQuoteView::OnLineMenu(int line, int column, CPoint screen) {
    SetCursorLine(line);
    m_clickedColumn = column;
    MeanField(m_strip.FieldAt(column));
    if (CMenu menu; menu.LoadMenu(kSheetRowMenu)) RunMenu(*menu.GetSubMenu(0), screen);
}

static void AppendItems(CMenu& menu, std::initializer_list<std::pair<UINT, const char*>> items) {
    for (const auto& [id, text] : items) menu.AppendMenu(id ? MF_STRING : MF_SEPARATOR, id, text);
}

void AppendFieldsAndLayouts(CMenu& menu, const FieldMenu& commands, int fields, FieldId checked) {
    AppendItems(menu, {{0, ""}, {ID_HEADER_FIELDS, "Fields:"}});
    commands.AppendTo(menu, fields, checked);
    AppendItems(menu, {{0, ""},
                       {ID_LAYOUT_LOAD, "Load Layout..."},
                       {ID_LAYOUT_SAVE, "Save Layout..."},
                       {ID_LAYOUT_LOAD_DEFAULT, "Load Default Layout"},
                       {ID_LAYOUT_SET_DEFAULT, "Set Layout As Default"}});
}

void EQuoteView::OnHeaderMenu(int column, CPoint screen) {
    m_clickedColumn = column;
    CMenu menu;
    menu.CreatePopupMenu();
    AppendItems(menu, {{ID_HEADER_INSERT, "Insert"},
                       {ID_HEADER_DELETE, "Delete"},
                       {ID_HEADER_CLEAR, "Clear"},
                       {ID_HEADER_SORT, "Sort..."},
                       {ID_HEADER_FORMAT, "Format..."}});
    AppendFieldsAndLayouts(menu, kSheetFields, FieldMenu::kQuoteFields | FieldMenu::kPositionFields, m_strip.FieldAt(column));
    RunMenu(menu, screen);
}

bool EQuoteView::OnDropText(int line, const std::string& text) {
    if (DraggedLine() >= 0)
        m_rows.Move(DraggedLine(), line);
    else {
        // Other programs may send a paragraph.
        const std::string symbol = Trim(text.substr(0, std::min(text.find_first_of("\r\n"), kLongestSymbol)));
        SheetRows::Row row = IsSentence(symbol) ? nullptr : m_rows.Make(symbol);
        if (!row || !(m_rows.At(line) ? m_rows.Insert(line, std::move(row)) : m_rows.Put(line, std::move(row)))) return false;
    }
    SetCursorLine(line);
    RowsChanged();
    SortRows();
    ShowAdded(m_rows.At(CursorLine()));
    return true;
}
