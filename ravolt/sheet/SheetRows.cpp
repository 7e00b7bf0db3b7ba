#include "ravolt/sheet/SheetRows.h"

#include "client/include/ArkwellClient.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/quotes/FieldText.h"

#include <algorithm>
#include <map>
#include <ranges>

QuoteRecord* SheetRows::QuoteAt(int line) const {
    QuoteRecord* row = At(line);
    return row && row->IsQuote() ? row : nullptr;
}

std::string SheetRows::Label(int line) const {
    const QuoteRecord* row = At(line);
    if (!row) return "";
    if (row->Kind() == QuoteRowKind::Divider) return kDividerWord + (":" + row->GetComment());
    return row->IsQuote() ? row->GetExpr() : row->Label();
}

bool SheetRows::IsBlank() const {
    return std::ranges::none_of(m_rows, [](const Row& row) { return row != nullptr; });
}

bool SheetRows::HasEntries() const {
    return std::ranges::any_of(m_rows, [](const Row& row) { return row && row->IsQuote() && row->HasEntries(); });
}

int SheetRows::CountOwnSymbols() const {
    return int(std::ranges::count_if(m_rows, [](const Row& row) { return row && row->IsQuote() && row->OutlivesHotList(); }));
}

std::string SheetRows::NameEntries() const {
    const auto holds = [this](auto test) {
        return std::ranges::any_of(m_rows, [&](const Row& row) { return row && row->IsQuote() && test(*row); });
    };
    const bool positions = holds([](const QuoteRecord&row) { return row.GetPosition().IsHeld(); }),
               comments = holds(std::mem_fn(&QuoteRecord::HasComments));
    return positions && comments ? "positions and comments" : positions ? "positions" : comments ? "comments" : "";
}

SheetRows::Row SheetRows::Make(const std::string& text) {
    constexpr size_t kWordLength = sizeof kDividerWord - 1;
    if (text.empty()) return nullptr;
    if (text == kTotalWord) return NewRow(QuoteRowKind::Total);
    if (text == kSubtotalWord) return NewRow(QuoteRowKind::Subtotal);
    if (text.starts_with(kDividerWord) && text.size() > kWordLength) return MakeDivider(text.substr(kWordLength + 1));
    Row row = NewRow(QuoteRowKind::Quote);
    row->OpenMapped(text, false);
    return row;
}

SheetRows::Row SheetRows::MakeDivider(const std::string& text) {
    Row row = NewRow(QuoteRowKind::Divider);
    row->SetComment(Field::Comment, text);
    return row;
}

SheetRows::Row SheetRows::MakeSum(const std::string& written) {
    for (const char* word : {kTotalWord, kSubtotalWord})
        if (Upper(written) == Upper(word)) return Make(word);
    return nullptr;
}

// ---- Changes

// While the service is away it refuses every symbol; such a row waits.
bool SheetRows::Admit(QuoteRecord* row, const QuoteRecord* replaced) {
    if (!row) return true;
    if (row->Kind() == QuoteRowKind::Total) return !m_hasTotal || (replaced && replaced->Kind() == QuoteRowKind::Total);
    if (!row->IsQuote() || (!m_released && row->Restore())) return true;
    m_waiting = true;
    return m_released || !Frame().IsReady();
}

bool SheetRows::Put(int line, Row row) {
    if (line < 0 || line >= kMostLines || (!row && line >= Count()) || !Admit(row.get(), At(line))) return false;
    m_rows.resize(size_t(std::max(Count(), line + 1)));
    if (row && At(line)) row->m_ownLine = At(line)->m_ownLine;
    m_rows[size_t(line)] = std::move(row);
    Settle();
    return true;
}

bool SheetRows::Insert(int line, Row row) {
    if (line < 0 || std::max(line, Count()) >= kMostLines || !Admit(row.get(), nullptr)) return false;
    m_rows.resize(size_t(std::max(Count(), line)));
    m_rows.insert(m_rows.begin() + line, std::move(row));
    Settle();
    return true;
}

void SheetRows::Insert(int line, std::vector<Row> rows) {
    line = std::clamp(line, 0, kMostLines);
    m_rows.resize(size_t(std::max(Count(), line)));
    rows.resize(std::min(rows.size(), size_t(kMostLines - Count())));
    for (Row& row : rows)
        if (row && row->Kind() == QuoteRowKind::Total && std::exchange(m_hasTotal, true)) row.reset();
    m_rows.insert(m_rows.begin() + line, std::move_iterator(rows.begin()), std::move_iterator(rows.end()));
    m_waiting = true;
    Settle();
}

void SheetRows::Assign(std::vector<Row> rows) {
    m_rows.clear();
    m_hasTotal = false;
    Insert(0, std::move(rows));
}

void SheetRows::KeepPositions(std::span<const Row> rows) const {
    std::multimap<std::string, const QuoteRecord*> held; // a symbol may have several rows
    for (const Row& row : m_rows)
        if (row && row->GetPosition().IsHeld()) held.emplace(GetSymbolWithoutPrefix(row->GetExpr(true)), row.get());
    for (const Row& row : rows) {
        if (!row || !row->IsQuote()) continue;
        const std::string symbol = row->GetExpr(true);
        auto [found, end] = held.equal_range(GetSymbolWithoutPrefix(symbol));
        while (found != end && !IsSameSymbol(found->second->GetExpr(true), symbol)) ++found;
        if (found == end) continue;
        row->KeepPosition(*found->second);
        held.erase(found);
    }
}

void SheetRows::Delete(int line) {
    if (line < 0 || line >= Count()) return;
    m_rows.erase(m_rows.begin() + line);
    Settle();
}

void SheetRows::Move(int from, int to) {
    if (!At(from) || from == to || to < 0 || to >= kMostLines) return;
    const bool ontoEmptyLine = !At(to);
    Row row = std::move(m_rows[size_t(from)]);
    m_rows.erase(m_rows.begin() + from);
    m_rows.resize(size_t(std::max(Count(), to)));
    if (ontoEmptyLine && to < Count() && !At(to))
        m_rows[size_t(to)] = std::move(row);
    else
        m_rows.insert(m_rows.begin() + to, std::move(row));
    Settle();
}

int SheetRows::LineOf(const QuoteRecord* row) const {
    const auto found = row ? std::ranges::find(m_rows, row, [](const Row& each) { return each.get(); }) : m_rows.end();
    return found == m_rows.end() ? -1 : int(found - m_rows.begin());
}

void SheetRows::Renumber() {
    for (int line = 0; line < Count(); ++line)
        if (QuoteRecord* row = At(line)) row->m_line = line;
}

void SheetRows::Settle() {
    std::vector<QuoteRecord*> rows;
    rows.reserve(m_rows.size());
    m_hasTotal = m_hasGroups = false;
    for (const Row& row : m_rows) {
        rows.push_back(row.get());
        if (row && !row->IsQuote()) (row->Kind() == QuoteRowKind::Total ? m_hasTotal : m_hasGroups) = true;
    }
    QuoteRecord::LinkTotals(rows);
    Renumber();
}

// Read for every row at each sort, so it copies nothing.
static std::string_view WithoutExchange(const std::string& expression) {
    const size_t colon = expression.find(':');
    return std::string_view(expression).substr(colon == std::string::npos || IsOptionSymbol(expression) ? 0 : colon + 1);
}

SortEntry SheetRows::EntryOf(const QuoteRecord& row, SortKey key) {
    return {SortEntry::Place::Sorted, std::move(key), WithoutExchange(row.GetOpenedExpr())};
}

void SheetRows::Sort(FieldId field, bool ascending) {
    if (FindQuoteField(field).IsSortable())
        Sort([field](const QuoteRecord& row) { return EntryOf(row, FieldSortKey(row, field)); }, ascending);
}

// Every row stays with its subtotal, so the sums need no new links.
void SheetRows::Sort(const std::function<SortEntry(const QuoteRecord&)>& entryOf, bool ascending) {
    using Place = SortEntry::Place;
    std::vector<SortEntry> entries(m_rows.size());
    for (size_t i = 0; i < m_rows.size(); ++i) {
        const QuoteRecord* row = m_rows[i].get();
        if (row && row->IsQuote())
            entries[i] = entryOf(*row);
        else
            entries[i].place = !row ? Place::Blank : m_hasGroups ? Place::Fixed : Place::Trailing;
    }
    Reorder(m_rows, SortRuns(entries, ascending));
    Renumber();
}

void SheetRows::NoteOrder() {
    m_ownEmptyLines.clear();
    for (int line = 0; line < Count(); ++line)
        if (QuoteRecord* row = At(line))
            row->m_ownLine = line;
        else
            m_ownEmptyLines.push_back(line);
}

std::vector<int> SheetRows::OwnLines() const {
    std::vector<int> lines;
    auto emptyLine = m_ownEmptyLines.begin();
    for (const Row& row : m_rows) lines.push_back(row ? row->m_ownLine : emptyLine == m_ownEmptyLines.end() ? -1 : *emptyLine++);
    return lines;
}

void SheetRows::SetOwnLines(std::span<const int> lines) {
    m_ownEmptyLines.clear();
    for (size_t i = 0; i < std::min(lines.size(), m_rows.size()); ++i)
        if (m_rows[i])
            m_rows[i]->m_ownLine = lines[i];
        else if (lines[i] >= 0)
            m_ownEmptyLines.push_back(lines[i]);
}

// As in a sort, no row passes a subtotal or a divider: it may have come, or a row have been moved past it, since.
void SheetRows::RestoreOrder() {
    const std::vector<int> ownLines = OwnLines();
    std::vector<SortEntry> entries(m_rows.size());
    for (size_t i = 0; i < m_rows.size(); ++i) {
        const QuoteRecord* row = m_rows[i].get();
        const bool isQuote = row && row->IsQuote(), isNew = ownLines[i] < 0;
        entries[i].key = double(isNew ? kMostLines : ownLines[i]);
        if (row && !isQuote && m_hasGroups)
            entries[i].place = SortEntry::Place::Fixed;
        else if (isNew && !isQuote)
            entries[i].place = row ? SortEntry::Place::Trailing : SortEntry::Place::Blank;
    }
    Reorder(m_rows, SortRuns(entries, true));
    Renumber();
}

// ---- Quotes

void SheetRows::Release() {
    m_released = true;
    for (const Row& row : m_rows)
        if (row && row->IsQuote()) row->Release();
}

// A subtotal adds up what stands between it and the sum above it, the total everything.
std::span<const SheetRows::Row> SheetRows::SummedBy(const QuoteRecord& sum) const {
    if (sum.Kind() == QuoteRowKind::Total) return m_rows;
    const auto above = std::span(m_rows).first(size_t(sum.m_line));
    const auto begin = std::ranges::find_if(above | std::views::reverse, [](const Row& row) { return row && row->IsSum(); }).base();
    return {begin, above.end()};
}

int SheetRows::CountUnknownPositions(const QuoteRecord& sum) const {
    return int(std::ranges::count_if(SummedBy(sum), [](const Row& row) {
        const bool isNotFound = row && row->GetSet() && row->GetSet()->GetSymbolStatus() == SymbolStatus::NotFound;
        return isNotFound && row->GetPosition().IsHeld() && !row->HasExpired();
    }));
}

const QuoteRecord* SheetRows::FindUnfollowed(const QuoteRecord& row, FieldId field) const {
    if (!row.IsSum()) return row.IsFollowed(field) ? nullptr : &row;
    const auto rows = SummedBy(row);
    const auto found = std::ranges::find_if(rows, [=](const Row& part) { return part && part->AddsUnfollowed(field); });
    return found == rows.end() ? nullptr : found->get();
}

bool SheetRows::IsLookingUp() const {
    return m_waiting || std::ranges::any_of(m_rows, [](const Row& row) {
               return row && row->GetSet() && row->GetSet()->GetSymbolStatus() == SymbolStatus::LookingUp;
           });
}

bool SheetRows::FollowDay() {
    const ETime day = pArkwellClient ? pArkwellClient->GetServerETime().GetDate() : m_marketDay;
    if (std::exchange(m_marketDay, day) == day) return false;
    bool changed = false;
    for (const Row& row : m_rows)
        if (row && row->FollowDay()) changed = true;
    return changed;
}

std::vector<std::string> SheetRows::OpenWaitingRows(int firstLine, std::chrono::milliseconds budget) {
    std::vector<std::string> refused;
    if (!HasWaitingRows()) return refused;
    const auto end = std::chrono::steady_clock::now() + budget;
    int step = 0;
    for (; step < Count(); ++step) {
        const int line = (std::max(firstLine, 0) + step) % Count();
        QuoteRecord* row = QuoteAt(line);
        if (!row || row->GetSet() || row->HasExpired()) continue;
        if (!row->Restore()) {
            if (!Frame().IsReady()) break;
            if (row->GetPosition().IsHeld()) continue; // what the user has entered outweighs a refusal
            refused.push_back(row->GetExpr());
            m_rows[size_t(line)].reset();
        }
        if (std::chrono::steady_clock::now() >= end) break;
    }
    m_waiting = step < Count();
    if (!refused.empty()) Settle();
    return refused;
}
