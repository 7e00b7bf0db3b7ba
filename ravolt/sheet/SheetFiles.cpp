#include "ravolt/sheet/SheetFiles.h"

#include "ravolt/base/StreamBlock.h"
#include "ravolt/sheet/PastedSymbols.h"

#include <algorithm>
#include <span>

constexpr int16_t kStateFormat = 200, kPlainSheet = 1; // in the oldest states the second stands in place of the first
constexpr uint8_t kLayoutFormat = 1;
constexpr int kMostDecimals = 4;

// ---- What layouts and states have in common

using C = GridColors;
using ColorMembers = std::span<COLORREF C::*const>;
static constexpr COLORREF C::*kColors[] = {&C::text,          &C::back,         &C::empty,         &C::grid,
                                           &C::change,        &C::high,         &C::low,           &C::alternate,
                                           &C::selectedText,  &C::selectedBack, &C::selectedEmpty, &C::subtotalBack,
                                           &C::subtotalEmpty, &C::totalBack,    &C::totalEmpty,    &C::divider};
static constexpr ColorMembers kCellColors = std::span(kColors).first<7>(), kSelectedColors = std::span(kColors).subspan<8, 3>(),
                              kSumColors = std::span(kColors).last<5>();

static void WriteColors(StreamData& stream, const GridColors& colors, ColorMembers members) {
    for (const auto member : members) stream.PutDWord(colors.*member);
}

static void ReadColors(StreamData& stream, GridColors& colors, ColorMembers members) {
    for (const auto member : members) colors.*member = stream.GetDWord(colors.*member);
}

static void WriteHighlights(StreamData& stream, const GridColors& colors) {
    stream.PutLong(int32_t(colors.highlightMode));
    stream.PutDWord(colors.alternate);
    stream.PutLong(colors.alternateEvery);
    stream.PutLong(colors.colorSelected);
    WriteColors(stream, colors, kSelectedColors);
}

static void ReadHighlights(StreamData& stream, GridColors& colors) {
    colors.highlightMode = stream.GetLong() ? HighlightMode::Text : HighlightMode::Background;
    colors.alternate = stream.GetDWord(colors.alternate);
    colors.alternateEvery = std::clamp(stream.GetLong(), 0, GridColors::kMostBandLines);
    colors.colorSelected = stream.GetLong() != 0;
    ReadColors(stream, colors, kSelectedColors);
}

// The last ones. Without their block, sums and dividers look like other rows.
static void ReadSumColors(StreamData& stream, GridColors& colors) {
    for (const auto member : kSumColors) colors.*member = stream.GetDWord(kNoColor);
    FollowDesktop(colors, kColors);
}

static void WriteColumns(StreamData& stream, const SheetLayout& layout) {
    stream.PutChar(reinterpret_cast<const char*>(&layout.font), sizeof layout.font);
    stream.PutShort(int16_t(layout.columns.size()));
    for (const GridColumn& column : layout.columns) {
        stream.PutShort(int16_t(column.width));
        stream.PutShort(column.field);
    }
}

static FieldId ReadField(FieldId stored) {
    const FieldId field = FieldOfStoredId(stored);
    return IsQuoteFieldAvailable(field) ? field : FieldId(Field::None);
}

// Every sheet has columns, so a file without them is something else.
static bool ReadColumns(StreamData& stream, SheetLayout& layout) {
    stream.GetChar(reinterpret_cast<char*>(&layout.font), sizeof layout.font);
    layout.columns.clear();
    for (int left = stream.GetShort(); left > 0 && stream.BytesLeft(); --left) {
        const int width = stream.GetShort();
        const FieldId field = ReadField(stream.GetShort(Field::None));
        if (layout.columns.size() < ColumnStrip::kSlots) layout.columns.push_back({field, width});
    }
    return !layout.columns.empty() && !stream.IsCut();
}

static void WriteLastSwitches(StreamData& stream, const SheetSwitches& switches) {
    for (const int value : {int(switches.abbreviations), int(switches.followsCursorTime), int(switches.titlesRight), switches.decimals})
        stream.PutLong(value);
    if (switches.formats.empty()) return;
    const StreamBlock formats(stream);
    for (const auto& [field, format] : switches.formats) {
        const StreamBlock one(stream);
        stream.PutShort(field);
        for (const ValueRange<double>& range : format.ranges) {
            stream.PutLong(range.on);
            stream.PutDouble(range.low);
            stream.PutDouble(range.high);
            stream.PutDWord(range.text);
            stream.PutDWord(range.back);
        }
    }
}

static void ReadLastSwitches(StreamData& stream, SheetSwitches& switches) {
    for (bool* value : {&switches.abbreviations, &switches.followsCursorTime, &switches.titlesRight}) *value = stream.GetLong() != 0;
    const int decimals = stream.GetLong(-1);
    switches.decimals = decimals >= 0 && decimals <= kMostDecimals ? decimals : -1;
    switches.formats.clear();
    const StreamBlock formats(stream);
    while (formats && stream.BytesLeft()) {
        const StreamBlock one(stream);
        if (!one) return;
        const FieldId field = stream.GetShort(Field::None);
        CQsColFormat format;
        for (ValueRange<double>& range : format.ranges)
            range = {stream.GetLong() != 0, stream.GetDouble(), stream.GetDouble(), stream.GetDWord(kNoColor), stream.GetDWord(kNoColor)};
        if (format.IsOn()) switches.formats[field] = format;
    }
}

// ---- Layouts

void WriteSheetLayout(StreamData& stream, const SheetLayout& layout) {
    const StreamBlock all(stream);
    stream.PutByte(kLayoutFormat);
    WriteColumns(stream, layout);
    stream.PutLong(layout.switches.leadingZeros);
    stream.PutShort(int16_t(layout.standardWidth));
    stream.PutLong(layout.grid);
    WriteColors(stream, layout.colors, kCellColors);
    WriteHighlights(stream, layout.colors);
    stream.PutLong(layout.switches.sortLocked);
    {
        const StreamBlock sums(stream);
        WriteColors(stream, layout.colors, kSumColors);
    }
    WriteLastSwitches(stream, layout.switches);
}

bool ReadSheetLayout(StreamData& stream, SheetLayout& layout) {
    const StreamBlock all(stream);
    const uint8_t format = stream.GetByte(UINT8_MAX);
    if (!all || format > kLayoutFormat || !ReadColumns(stream, layout)) return false;
    layout.switches.leadingZeros = stream.GetLong(layout.switches.leadingZeros) != 0;
    layout.standardWidth = stream.GetShort();
    layout.grid = stream.GetLong(layout.grid) != 0;
    if (format < kLayoutFormat) return true;
    ReadColors(stream, layout.colors, kCellColors);
    ReadHighlights(stream, layout.colors);
    layout.switches.sortLocked = stream.GetLong() != 0;
    {
        const StreamBlock sums(stream);
        ReadSumColors(stream, layout.colors);
    }
    ReadLastSwitches(stream, layout.switches);
    return true;
}

// ---- States

static void WriteRows(StreamData& stream, std::span<const QuoteRecord* const> rows) {
    stream.PutShort(int16_t(rows.size()));
    for (const QuoteRecord* row : rows) {
        if (!row) {
            stream.PutShort(int16_t(0));
            continue;
        }
        // A divider goes as a subtotal, which its record corrects.
        std::string text = row->IsQuote() ? row->GetExpr(true) : row->Kind() == QuoteRowKind::Total ? kTotalWord : kSubtotalWord;
        text.resize(std::min<size_t>(text.size(), INT16_MAX - 1));
        stream.PutShort(int16_t(text.size() + 1));
        stream.PutChar(text.c_str(), uint32_t(text.size() + 1));
        const StreamBlock record(stream);
        row->Save(stream);
    }
}

static std::vector<SheetRows::Row> ReadRows(StreamData& stream, SheetRows& maker, bool withRecords) {
    std::vector<SheetRows::Row> rows;
    for (int left = stream.GetShort(); left > 0 && stream.BytesLeft(); --left) {
        SheetRows::Row& row = rows.emplace_back();
        const int length = stream.GetShort();
        if (length <= 0) continue;
        std::string text(size_t(length), '\0');
        stream.GetChar(text.data(), uint32_t(length));
        row = maker.Make(text.c_str());
        if (!withRecords) continue;
        if (const StreamBlock record(stream); record && row) row->Load(stream);
    }
    return rows;
}

void WriteSheetState(StreamData& stream, const SheetState& state, const SheetRows& rows) {
    const SheetLayout& layout = state.layout;
    for (const int16_t word : {kStateFormat, kPlainSheet}) {
        const StreamBlock head(stream);
        stream.PutShort(word);
    }
    const StreamBlock outer(stream), inner(stream);
    WriteColumns(stream, layout);
    std::vector<const QuoteRecord*> written;
    std::vector<int> ownLines;
    int chosenLine = state.hotList.on ? -1 : state.chosenLine;
    for (int line = 0; line < rows.Count(); ++line) {
        const QuoteRecord* row = rows.At(line);
        const bool isChosen = line == state.chosenLine;
        if (state.hotList.on && !(row && (row->OutlivesHotList() || (row->IsQuote() && isChosen)))) continue; // the list brings the others
        if (isChosen) chosenLine = int(written.size());
        written.push_back(row);
        if (size_t(line) < state.ownLines.size()) ownLines.push_back(state.ownLines[size_t(line)]);
    }
    WriteRows(stream, written);
    stream.PutLong(layout.switches.leadingZeros);
    for (const int pixels : {state.headerHeight, layout.standardWidth, state.lineHeight}) stream.PutShort(int16_t(pixels));
    for (const int value : {state.topLine, state.firstColumn, int(layout.grid)}) stream.PutLong(value);
    stream.PutString(state.title);
    state.hotList.Save(stream);
    for (const int value : {int(state.order.sorted), int(state.order.ascending), int(state.order.field)}) stream.PutLong(value);
    WriteColors(stream, layout.colors, kCellColors);
    stream.PutLong(layout.switches.sortLocked);
    WriteHighlights(stream, layout.colors);
    {
        const StreamBlock sums(stream);
        WriteColors(stream, layout.colors, kSumColors);
        {
            const StreamBlock listRequest(stream);
            state.listRequest.Save(stream);
            for (const SheetChain& chain : state.chains) {
                const StreamBlock one(stream);
                stream.PutString(chain.request);
                for (const std::string& symbol : chain.symbols) stream.PutString(symbol);
            }
        }
        for (const SheetChain& chain : state.chains) stream.PutDWord(chain.countedOn.GetValue());
        stream.PutLong(chosenLine);
        stream.PutLong(state.chosenIsLatest);
        for (const int line : ownLines) stream.PutLong(line);
    }
    WriteLastSwitches(stream, layout.switches);
}

static void ReadChains(StreamData& stream, SheetState& state) {
    state.listRequest.Load(stream);
    state.chains.clear();
    while (stream.BytesLeft()) {
        const StreamBlock one(stream);
        if (!one) return;
        SheetChain& chain = state.chains.emplace_back(stream.GetString());
        while (stream.BytesLeft()) chain.symbols.push_back(stream.GetString());
    }
}

static bool ReadStateBody(StreamData& stream, bool current, SheetState& state, SheetRows& maker, std::vector<SheetRows::Row>& rows) {
    SheetLayout& layout = state.layout;
    if (!ReadColumns(stream, layout)) return false;
    rows = ReadRows(stream, maker, current);
    layout.switches.leadingZeros = stream.GetLong(layout.switches.leadingZeros) != 0;
    for (int* pixels : {&state.headerHeight, &layout.standardWidth, &state.lineHeight}) *pixels = stream.GetShort();
    state.topLine = std::clamp(stream.GetLong(), 0, std::max(int(rows.size()) - 1, 0));
    state.firstColumn = std::clamp(stream.GetLong(), 0, ColumnStrip::kSlots - 1);
    layout.grid = stream.GetLong(layout.grid) != 0;
    state.title = stream.GetString();
    state.hotList.Load(stream);
    state.order = {stream.GetLong() != 0, stream.GetLong(1) != 0, FieldOfStoredId(FieldId(stream.GetLong(Snap::Last)))};
    if (current) {
        ReadColors(stream, layout.colors, kCellColors);
        layout.switches.sortLocked = stream.GetLong() != 0;
        ReadHighlights(stream, layout.colors);
    }
    {
        const StreamBlock sums(stream);
        ReadSumColors(stream, layout.colors);
        if (const StreamBlock listRequest(stream); listRequest && stream.BytesLeft()) ReadChains(stream, state);
        for (SheetChain& chain : state.chains) chain.countedOn = stream.GetDWord();
        state.chosenLine = stream.GetLong(-1);
        state.chosenIsLatest = stream.GetLong(1) != 0;
        state.ownLines.clear();
        while (stream.BytesLeft()) state.ownLines.push_back(stream.GetLong());
    }
    ReadLastSwitches(stream, layout.switches);
    return !stream.IsCut();
}

bool ReadSheetState(StreamData& stream, SheetState& state, SheetRows& maker, std::vector<SheetRows::Row>& rows) {
    const auto readWord = [&] {
        const StreamBlock head(stream);
        return head ? stream.GetShort(-1) : -1;
    };
    const int format = readWord();
    if (format != kStateFormat) {
        const StreamBlock body(stream);
        return format >= 0 && format <= kPlainSheet && body && ReadStateBody(stream, false, state, maker, rows);
    }
    readWord();
    const StreamBlock outer(stream), inner(stream);
    return outer && inner && ReadStateBody(stream, true, state, maker, rows);
}

// ---- Symbol lists

constexpr char kBetweenComments = '\n'; // the one character that no comment has

// In quotes a comment keeps its commas. Older lists have none, and a quotation mark in them may be the user's.
static std::string ReadComments(std::string_view list, char separator) {
    std::string comments;
    while (!list.empty()) {
        size_t end = list.find(separator);
        std::string comment(list.substr(0, end));
        if (list.starts_with('"')) {
            std::string quoted;
            size_t at = 1;
            for (; at < list.size() && (list[at] != '"' || list.substr(at).starts_with("\"\"")); ++at) {
                quoted += list[at];
                at += list[at] == '"';
            }
            const size_t behind = list.find_first_not_of(" \r", at + 1); // a line may still have its Windows end
            if (at < list.size() && (behind == list.npos || list[behind] == separator)) {
                comment = quoted;
                end = behind;
            }
        }
        comments += comment;
        if (end == list.npos) break;
        comments += kBetweenComments;
        list.remove_prefix(end + 1);
    }
    return comments;
}

std::string WriteSymbolList(const SheetRows& rows, SymbolList kind) {
    std::string text;
    for (int line = 0; line < rows.Count(); ++line) {
        if (const QuoteRecord* row = rows.QuoteAt(line)) {
            TableWriter cells(',');
            cells.Cell("");
            // Empty comments between others keep those in their columns.
            const std::string comments = row->JoinComments(kBetweenComments, false);
            for (const std::string& comment : Split(comments.substr(0, comments.find_last_not_of(kBetweenComments) + 1), kBetweenComments))
                cells.Cell(comment);
            text += row->GetExpr(true);
            if (cells.Text() != ",") text += cells.Text();
        } else if (rows.At(line) && kind == SymbolList::WithTotals)
            text += rows.At(line)->Label();
        text += "\r\n";
    }
    return text;
}

std::optional<std::vector<std::string>> SplitListLines(std::string_view text) {
    constexpr char kEndOfFile = 26; // old editors append it
    if (text.ends_with(kEndOfFile)) text.remove_suffix(1);
    if (std::ranges::any_of(text, [](unsigned char c) { return c < ' ' && !std::isspace(c); })) return std::nullopt;
    std::vector<std::string> lines = Split(text, '\n');
    if (!lines.empty() && lines.back().empty()) lines.pop_back();
    return lines;
}

// Over several lines, all but the last of which end with a comma. Those of a table end all alike.
static bool IsWrapped(std::span<const std::string> lines) {
    const auto goesOn = [](const std::string& line) { return Trim(line).ends_with(','); };
    return lines.size() > 1 && !goesOn(lines.back()) && std::ranges::all_of(lines.first(lines.size() - 1), goesOn);
}

// The first "," or "|" outside round brackets, inside which a spread may have commas of its own. Spreadsheets write tabs, and in many
// countries ";".
static size_t FindSeparator(std::string_view line) {
    int depth = 0;
    for (size_t i = 0; i < line.size(); ++i) {
        depth += (line[i] == '(') - (line[i] == ')');
        const bool belongsToFuture = line[i] == ';' && GoesOnBehindSemicolon(line.substr(0, i));
        if (depth <= 0 && !belongsToFuture && std::string_view(",|;\t").find(line[i]) != std::string_view::npos) return i;
    }
    return std::string::npos;
}

// Lines of several symbols. In "GE,HELD" the second may be a comment.
static bool IsBlock(std::span<const std::string> lines) {
    const bool mayHaveComments = std::ranges::any_of(lines, [](const std::string& line) { return FindSeparator(line) != line.npos; });
    const size_t fewest = mayHaveComments ? 3 : 2;
    return std::ranges::any_of(lines, [&](const std::string& line) { return ReadPastedSymbols({&line, 1}).lines.size() >= fewest; });
}

// "My picks for Monday:"
static bool IsListTitle(const std::string& line) {
    return Lower(line) != Upper(line) && line.find_first_of("#,;|\t") == line.npos && !LooksLikeSymbol(line) && !IsSymbolHeading(line);
}

// "AA BA CAT" above "GE T C"
static bool BeginsBlock(std::span<const std::string> lines) {
    const auto isUpper = [](const std::string& line) { return line == Upper(line); };
    return ReadPastedSymbols(lines.first(1)).lines.size() > 1 && IsBlock(lines.subspan(1)) && isUpper(lines[0]) == isUpper(lines[1]);
}

// A row's symbol is followed by its comments. An own list names the symbol's exchange, and most comments have small letters.
std::vector<std::string> PartSymbols(std::vector<std::string> lines) {
    std::vector<std::string> filled;
    std::ranges::copy_if(lines, std::back_inserter(filled), [](const std::string& line) { return !Trim(line).empty(); });
    const bool hasHeading = filled.size() > 1 && IsListTitle(Trim(filled.front())) && !BeginsBlock(filled);
    const std::span<const std::string> list = std::span(filled).subspan(hasHeading);
    if (list.size() != 1 && !IsWrapped(list) && !IsBlock(list)) return lines;
    const PastedSymbols pasted = ReadPastedSymbols(list);
    if (pasted.lines.empty() || !pasted.leftOut.empty()) return lines;
    const auto hasExchange = [](const std::string& text) { return text.find(':') != text.npos; };
    const std::string& first = pasted.lines.front();
    const auto mayBeComment = [&](const std::string& text) {
        return !hasExchange(text) && (hasExchange(first) || (first == Upper(first) && text != Upper(text)));
    };
    const auto comments = std::ranges::count_if(std::span(pasted.lines).subspan(1), mayBeComment);
    const bool hasComments = list.size() > 1 ? comments > 0 : comments + 1 == std::ssize(pasted.lines); // the next lines begin with symbols
    if (hasComments) return lines;
    std::vector<std::string> parted = pasted.lines;
    if (hasHeading) parted.insert(parted.begin(), '#' + Trim(filled.front()));
    return parted;
}

std::vector<std::string> WithSymbolsFirst(std::vector<std::string> lines) {
    const std::string heads = lines.empty() ? "" : lines.front();
    const size_t split = FindSeparator(heads);
    if (split == heads.npos || heads.find(':') < split) return lines; // an own list begins with a symbol and its exchange
    const auto cellsOf = [separator = heads[split]](const std::string& line) {
        std::vector<std::string> cells = Split(ReadComments(line, separator), kBetweenComments);
        std::ranges::transform(cells, cells.begin(), Trim);
        return cells;
    };
    const auto column = ptrdiff_t(FindHeadedColumn(cellsOf(heads)).value_or(0));
    if (column == 0) return lines;
    for (std::string& line : lines) {
        std::vector<std::string> cells = cellsOf(line);
        cells.resize(std::max(cells.size(), size_t(column) + 1));
        if (cells.front().starts_with('#') && cells[size_t(column)].empty()) continue; // a divider, not the name "#1 Phones"
        std::rotate(cells.begin(), cells.begin() + column, cells.begin() + column + 1);
        TableWriter moved(',');
        for (const std::string& cell : cells) moved.Cell(cell);
        line = cells.front().empty() ? "" : moved.Text(); // "Cash" is no stock
    }
    return lines;
}

// "1,500", "500,Ford" or "500\tFord", but not the month of a future.
static bool BeginsWithShares(std::string_view text) {
    const size_t end = std::min(text.find_first_not_of("0123456789.,"), text.size());
    return IsAmount(text.substr(0, end))
           && (end == text.size() || text[end - 1] == ',' || std::string_view(" |;\t").find(text[end]) != text.npos);
}

// In "IBM 1,500" it is the blank.
static size_t FindCommentsStart(std::string_view line) {
    const size_t separator = FindSeparator(line), blank = line.find(' ');
    const bool hasShares =
        blank < separator && LooksLikeSymbol(std::string(line.substr(0, blank))) && BeginsWithShares(TrimLeft(line.substr(blank)));
    return hasShares ? blank : separator;
}

// Some spreadsheets put every field in quotes.
static std::string WithPlainSymbol(std::string line) {
    if (const size_t end = line.starts_with('"') ? line.find('"', 1) : line.npos; end != line.npos) line.erase(end, 1).erase(0, 1);
    return line;
}

// Which comment each column behind the symbol holds. What a sheet's own table says of a stock is no comment: an old price would stand
// beside the live one. Headings of other makers are no fields, and their texts are kept.
static std::vector<FieldId> CommentColumns(const std::string& heads) {
    const size_t split = FindCommentsStart(heads);
    if (split == std::string::npos) return {};
    std::vector<FieldId> fields, left = {Field::Comment, Field::Comment2, Field::Comment3, Field::Comment4, Field::Comment5};
    for (const std::string& head : Split(ReadComments(heads.substr(split + 1), heads[split]), kBetweenComments)) {
        fields.push_back(FindQuoteFieldIdByName(Trim(head)));
        std::erase(left, fields.back());
    }
    fields.resize(std::max(fields.size(), left.size()), Field::None); // rows may be longer than the headings
    for (FieldId& field : fields)
        if (field == Field::None && !left.empty()) {
            field = left.front();
            left.erase(left.begin());
        }
    return fields;
}

// `columns` are those of a table, empty in a plain list.
static SheetRows::Row ReadListLine(const std::string& line, SymbolList kind, std::span<const FieldId> columns, SheetRows& maker) {
    if (line.starts_with('#')) {
        const std::string text = columns.empty() ? line : line.substr(0, line.find_last_not_of(",;\t") + 1); // its other cells are empty
        return maker.MakeDivider(kind == SymbolList::WithTotals ? text : text.substr(1));
    }
    const size_t split = FindCommentsStart(line);
    const std::string symbol = Trim(line.substr(0, split));
    SheetRows::Row row = maker.MakeSum(symbol);
    if (!row) row = maker.Make(symbol);
    if (!row || !row->IsQuote() || split == std::string::npos) return row;
    const char separator = line[split] == '|' ? ',' : line[split] == ' ' ? '\t' : line[split]; // numbers of those countries have commas
    if (!columns.empty()) {
        const std::vector<std::string> cells = Split(ReadComments(line.substr(split + 1), separator), kBetweenComments);
        for (size_t i = 0; i < std::min(cells.size(), columns.size()); ++i) row->SetComment(columns[i], Trim(cells[i]));
        return row;
    }
    const std::string list = Trim(line.substr(split + 1)), comments = ReadComments(list, separator);
    if (kind == SymbolList::OneComment && comments.find(kBetweenComments) != std::string::npos)
        row->SetComment(Field::Comment, list);
    else
        row->SplitComments(comments, kBetweenComments, false);
    return row;
}

std::vector<SheetRows::Row> ReadSymbolList(std::span<const std::string> lines, SymbolList kind, SheetRows& maker) {
    std::vector<SheetRows::Row> rows;
    std::vector<FieldId> columns;
    lines = lines.first(std::min(lines.size(), kMostListLines));
    if (!lines.empty()) {
        const std::string heads = WithPlainSymbol(Trim(lines.front()));
        if (IsSymbolHeading(Trim(heads.substr(0, FindCommentsStart(heads))))) {
            columns = CommentColumns(heads);
            lines = lines.subspan(1);
        }
    }
    for (const std::string& line : lines) rows.push_back(ReadListLine(WithPlainSymbol(Trim(line)), kind, columns, maker));
    return rows;
}

// ---- Data

TableWriter WriteSheetData(const SheetRows& rows, std::span<const FieldId> fields, char separator, const ExportStyle& style) {
    TableWriter table(separator);
    for (const FieldId field : fields) table.Cell(FindQuoteField(field).name);
    table.EndLine();
    for (int line = 0; line < rows.Count(); ++line) {
        if (!rows.At(line)) continue;
        for (const FieldId field : fields) table.Cell(ExportText(*rows.At(line), field, style, line));
        table.EndLine();
    }
    return table;
}
