#include "ravolt/table/TableLayout.h"

#include "ravolt/base/StreamBlock.h"

#include <algorithm>
#include <ranges>

namespace {

constexpr char kRangeMark[] = "!!!GTDT2"; // behind the expression: the block of the range follows
constexpr size_t kLongestExpression = 12003, kLongestTitle = 31;
constexpr int32_t kLastPairLeg = 2;

constexpr struct {
    COLORREF TableColors::*color;
    COLORREF whenMissing;
} kStoredColors[] = {
    {&TableColors::text, 0x000000},     {&TableColors::back, 0xFFFFFF},     {&TableColors::empty, 0x080808},
    {&TableColors::grid, 0x000000},     {&TableColors::high, 0x00FF00},     {&TableColors::low, 0x0000FF},
    {&TableColors::bid, 0xC0C0C0},      {&TableColors::ask, 0x808080},      {&TableColors::canceled, 0x0000FF},
    {&TableColors::filtered, 0x00FFFF}, {&TableColors::sequence, 0x008000}, {&TableColors::atBid, 0xF0CAA6},
    {&TableColors::atAsk, 0xC0DCC0},
};

void PutCountedText(StreamData& stream, const std::string& text) {
    stream.PutShort(int16_t(text.size()));
    if (!text.empty()) stream.PutChar(text.c_str(), uint32_t(text.size() + 1));
}

std::string GetCountedText(StreamData& stream, size_t longest) {
    const int16_t length = stream.GetShort();
    if (length <= 0) return "";
    std::string text(std::min(size_t(length), longest), '\0');
    stream.GetChar(text.data(), uint32_t(text.size()));
    return text.c_str();
}

void WriteColumns(StreamData& stream, const std::vector<GridColumn>& columns, TableMode mode) {
    stream.PutShort(int16_t(columns.size()));
    for (const GridColumn& column : columns) {
        const StreamBlock block(stream);
        stream.PutShort(int16_t(column.width));
        PutCountedText(stream, column.field == GridColumn::kEmpty ? "" : ColumnKinds(mode)[size_t(column.field)].title);
    }
}

// Answers whether any title is one of the mode's.
bool ReadColumns(StreamData& stream, std::vector<GridColumn>& columns, TableMode mode) {
    columns.resize(kTableColumns);
    bool anyKnown = false;
    for (int i = 0, count = stream.GetShort(); i < count && stream.BytesLeft(); ++i) {
        const StreamBlock block(stream);
        if (i >= kTableColumns) continue;
        GridColumn& column = columns[size_t(i)];
        column.width = stream.GetShort();
        column.field = FindColumnKind(mode, GetCountedText(stream, kLongestTitle));
        anyKnown |= column.field != GridColumn::kEmpty;
    }
    return anyKnown;
}

void WriteColors(StreamData& stream, const TableColors& colors) {
    for (const auto& row : kStoredColors) stream.PutDWord(colors.*row.color);
    for (const auto& range : colors.sizes) {
        for (const int32_t value : {range.on, range.low, range.high}) stream.PutLong(value);
        for (const COLORREF color : {range.back, range.text}) stream.PutDWord(color);
    }
}

void ReadColors(StreamData& stream, TableColors& colors) {
    for (const auto& row : kStoredColors) colors.*row.color = stream.GetDWord(row.whenMissing);
    FollowDesktop(colors, std::views::transform(kStoredColors, [](const auto& row) { return row.color; }), TableColors::TintsOf);
    for (auto& range : colors.sizes) {
        range.on = stream.GetLong(range.on) != 0;
        for (int32_t* size : {&range.low, &range.high}) *size = std::clamp(stream.GetLong(*size), 1, TableColors::kLargestSize);
        for (COLORREF* color : {&range.back, &range.text}) *color = stream.GetDWord(*color);
    }
}

ExprLink ReadLink(StreamData& stream) {
    constexpr int16_t kIdle = 3;
    const StreamBlock block(stream);
    const int16_t symbol = stream.GetShort(), interval = stream.GetShort();
    const auto orDefault = [](int16_t mode, int16_t last) { return mode >= 0 && mode <= last ? mode : int16_t(kLinkWhenActive); };
    return {orDefault(symbol, kLinkPuts), orDefault(interval, kIdle)};
}

// The dialog knows how a filter is written.
struct FilterTexts : DlgBASFilter {
    explicit FilterTexts(const BidAskSalesFilteringOptions& options = {}) { m_options = options; }
};

} // namespace

std::string TableRequestOptions::Parameters() const {
    std::string text;
    FilterTexts(filter).AppendRequestParameters(text);
    goTo.AppendRequestParameters(text);
    range.AppendRequestParameters(text);
    return text;
}

std::string TableRequestOptions::Description() const { return FilterTexts(filter).GetDescription(); }

void TableLayout::Write(StreamData& stream, TableMode mode) const {
    {
        const StreamBlock links(stream);
        stream.PutShort(link.m_nSymbolLink);
        stream.PutShort(link.m_nIntervalLink);
    }
    const StreamBlock view(stream);
    {
        const StreamBlock table(stream);
        PutCountedText(stream, expression.substr(0, kLongestExpression) + kRangeMark);
        options.range.Save(stream);
        stream.PutChar(reinterpret_cast<const char*>(&font), sizeof font);
        stream.PutShort(gridLines);
        WriteColumns(stream, columns, mode);
        FilterTexts(options.filter).Save(stream);
        options.goTo.Save(stream);
    }
    WriteColors(stream, colors);
    for (const int32_t value : {tracking.sendsCursor, tracking.receivesCursor, tracking.pairLeg, lastDay}) stream.PutLong(value);
}

bool TableLayout::Read(StreamData& stream, TableMode mode) {
    link = ReadLink(stream);
    const StreamBlock view(stream);
    bool isTable = false; // the layouts of other windows begin with blocks too
    {
        const StreamBlock table(stream);
        expression = GetCountedText(stream, kLongestExpression + sizeof kRangeMark);
        if (const size_t mark = expression.find(kRangeMark); mark != std::string::npos) {
            expression.resize(mark);
            options.range.Load(stream);
            isTable = true;
        }
        stream.GetChar(reinterpret_cast<char*>(&font), sizeof font);
        gridLines = stream.GetShort() != 0;
        isTable |= ReadColumns(stream, columns, mode);
        FilterTexts filter;
        filter.Load(stream);
        options.filter = filter.m_options;
        options.goTo.Load(stream);
    }
    ReadColors(stream, colors);
    tracking.sendsCursor = stream.GetLong() != 0;
    tracking.receivesCursor = stream.GetLong() != 0;
    const int32_t leg = stream.GetLong();
    tracking.pairLeg = leg >= 0 && leg <= kLastPairLeg ? leg : 0;
    lastDay = stream.GetLong();
    return isTable && !stream.IsCut();
}
