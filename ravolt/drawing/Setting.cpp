#include "ravolt/drawing/Setting.h"

#include "ravolt/panes/Line.h"

Setting::Setting(DlgField member, StoredPlace inFile, LinePlace inLine, std::optional<DlgRow> inDialog)
    : stored{std::move(inFile), std::move(member)}, place(std::move(inLine)), row(std::move(inDialog)) {
    if (stored.field.IsUnsigned()) stored.form = StoredMember::kDWord;
}

LinePlace InPieces(PieceSpan pieces, DlgField ofPiece) {
    return {[=](const CLine& line) { return ofPiece.Get(&line.Pieces()[size_t(pieces.first)]); },
            [=](CLine& line, const DlgValue& value) {
                for (int i = pieces.first; i < pieces.end; ++i) ofPiece.Set(&line.EditPieces()[size_t(i)], value);
            }};
}

LinePlace InFlag(PieceSpan pieces, uint32_t flag) {
    return {[=](const CLine& line) -> DlgValue { return int64_t(line.Pieces()[size_t(pieces.first)].Has(flag)); },
            [=](CLine& line, const DlgValue& on) {
                for (int i = pieces.first; i < pieces.end; ++i) line.EditPieces()[size_t(i)].Set(flag, std::get<int64_t>(on) != 0);
            }};
}

LinePlace InLabelCode(CChartLine::LabelCode which) {
    return {[=](const CLine& line) -> DlgValue { return int64_t(line.Pieces()[0].GetLabelCode(which)); },
            [=](CLine& line, const DlgValue& code) { line.EditPieces()[0].SetLabelCode(which, int(std::get<int64_t>(code))); }};
}
