#include "ravolt/drawing/LineRecord.h"

#include "ravolt/base/StreamBlock.h"
#include "ravolt/panes/Line.h"

#include <climits>

RecordItem record::Pieces(PieceSpan pieces, int shownPieces) {
    RecordItem item{.kind = RecordItem::kPieces, .shownPieces = shownPieces};
    for (int i = pieces.first; i < pieces.end; ++i) item.pieces.push_back(i);
    return item;
}

void WriteLineRecord(StreamData& stream, const LineRecord& record, const CLine& line) {
    const StreamBlock block(stream);
    for (const RecordItem& item : record) {
        switch (item.kind) {
        case RecordItem::kBlock: WriteLineRecord(stream, item.content, line); break;
        case RecordItem::kMode: stream.PutDWord(0u); break;
        case RecordItem::kCount: stream.PutLong(item.count); break;
        case RecordItem::kLong: stream.PutLong(int32_t(std::get<int64_t>(item.place.get(line)))); break;
        case RecordItem::kDWord: stream.PutDWord(uint32_t(std::get<int64_t>(item.place.get(line)))); break;
        case RecordItem::kDouble: stream.PutDouble(std::get<double>(item.place.get(line))); break;
        case RecordItem::kCustom: item.write(stream, line); break;
        case RecordItem::kPieces:
            for (const int index : item.pieces) {
                CChartLine piece = line.Pieces()[size_t(index)];
                if (index < item.shownPieces) piece.Set(CChartLine::kVisible, true);
                piece.Save(stream);
            }
            break;
        }
    }
}

namespace {

struct Reader {
    StreamData& stream;
    CLine& line;
    const CLine& defaults;
    int read = 0, limit = INT_MAX; // pieces

    void ReadCount(const RecordItem& item) {
        const int count = stream.GetLong();
        if (item.rule == RecordItem::kUnused) return;
        limit = count < item.count ? count : count > item.count && item.rule == RecordItem::kAtMost ? 0 : INT_MAX;
    }

    void ReadPieces(const RecordItem& item) {
        for (const int index : item.pieces)
            if (index == read && read < limit && line.EditPieces()[size_t(index)].Load(stream)) ++read;
    }

    void ReadBlock(const LineRecord& record) {
        const StreamBlock block(stream);
        if (!block) return;
        for (const RecordItem& item : record) {
            const auto whole = [&] { return std::get<int64_t>(item.place.get(defaults)); };
            switch (item.kind) {
            case RecordItem::kBlock: ReadBlock(item.content); break;
            case RecordItem::kMode: stream.GetDWord(); break;
            case RecordItem::kCount: ReadCount(item); break;
            case RecordItem::kPieces: ReadPieces(item); break;
            case RecordItem::kLong: item.place.set(line, int64_t(stream.GetLong(int32_t(whole())))); break;
            case RecordItem::kDWord: item.place.set(line, int64_t(stream.GetDWord(uint32_t(whole())))); break;
            case RecordItem::kDouble: item.place.set(line, stream.GetDouble(std::get<double>(item.place.get(defaults)))); break;
            case RecordItem::kCustom: item.read(stream, line); break;
            }
        }
    }
};

} // namespace

int ReadLineRecord(StreamData& stream, const LineRecord& record, CLine& line, const CLine& defaults) {
    Reader reader{stream, line, defaults};
    reader.ReadBlock(record);
    return reader.read;
}
