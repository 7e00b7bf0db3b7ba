// How a tool's drawings lie in workspaces and layouts: a nested list, which is walked for reading and for writing.
#pragma once
#include "ravolt/drawing/Setting.h"

struct RecordItem {
    enum Kind { kBlock, kMode, kCount, kPieces, kLong, kDWord, kDouble, kCustom };
    enum CountRule {
        kAtMost, // a larger count means that the pieces are not understood
        kUpTo,   // further pieces are left unread
        kUnused
    };
    Kind kind;
    std::vector<RecordItem> content;
    int count = 0;
    CountRule rule = kAtMost;
    std::vector<int> pieces;
    int shownPieces = 0; // so many first ones are stored as visible; a value behind them tells whether they are
    LinePlace place;
    void (*write)(StreamData&, const CLine&) = nullptr;
    void (*read)(StreamData&, CLine&) = nullptr;
};
using LineRecord = std::vector<RecordItem>;

namespace record {
inline RecordItem Block(LineRecord content) { return {.kind = RecordItem::kBlock, .content = std::move(content)}; }
inline RecordItem Mode() { return {.kind = RecordItem::kMode}; } // of a drag; none is ever under way in a file
inline RecordItem Count(int count, RecordItem::CountRule rule) { return {.kind = RecordItem::kCount, .count = count, .rule = rule}; }
RecordItem Pieces(PieceSpan pieces, int shownPieces = 0);
inline RecordItem Value(RecordItem::Kind kind, LinePlace place) { return {.kind = kind, .place = std::move(place)}; }
inline RecordItem Shown(int piece) { return Value(RecordItem::kLong, InFlag(piece, CChartLine::kVisible)); }
inline LineRecord Plain(int pieces) { return {Mode(), Count(pieces, RecordItem::kAtMost), Pieces({0, pieces})}; }
} // namespace record

void WriteLineRecord(StreamData& stream, const LineRecord& record, const CLine& line);
// Answers how many pieces it has read. A value that its block lacks is that of `defaults`.
int ReadLineRecord(StreamData& stream, const LineRecord& record, CLine& line, const CLine& defaults);
