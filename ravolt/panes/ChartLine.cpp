#include "ravolt/panes/ChartLine.h"

#include "ECommon/StreamData.h"
#include "platform/ui/include/GdiObjects.h"

#include <algorithm>
#include <cmath>

constexpr int kCodeBits = 6;
constexpr uint32_t kCodeMask = (1 << kCodeBits) - 1;

// One is added to the codes, so that a factor of 0 tells of a drawing from before they existed.
static uint32_t PackedCodes(double factor) { return factor >= 1 && factor <= UINT32_MAX ? uint32_t(factor - 1) : 0; }

int CChartLine::GetLabelCode(LabelCode which) const { return int(PackedCodes(factor) >> (kCodeBits * which) & kCodeMask); }

void CChartLine::SetLabelCode(LabelCode which, int code) {
    const int shift = kCodeBits * which;
    factor = 1.0 + ((PackedCodes(factor) & ~(kCodeMask << shift)) | (uint32_t(std::max(code, 0)) & kCodeMask) << shift);
}

void CChartLine::LimitPen() {
    width = std::clamp(width, 0, kWidest);
    if (penStyle < PS_SOLID || penStyle > PS_DASHDOTDOT) penStyle = PS_SOLID;
}

void CChartLine::Save(StreamData& stream) const {
    const int block = stream.OpenBlock();
    stream.PutLong(kind);
    stream.PutDWord(flags);
    stream.PutLong(width);
    stream.PutDWord(color);
    for (const CCharPoint* anchor : {&anchor1, &anchor2}) {
        stream.PutDWord(anchor->tm.GetValue());
        stream.PutDouble(anchor->pr);
    }
    stream.PutDouble(percent);
    stream.PutDouble(factor);
    stream.PutLong(penStyle);
    if (anchor1.rank || anchor2.rank) {
        stream.PutLong(anchor1.rank);
        stream.PutLong(anchor2.rank);
    }
    stream.CloseBlock(block);
}

bool CChartLine::Load(StreamData& stream) {
    constexpr uint32_t kPassingStates = 0x30; // older files tell whether the piece was selected and could be placed
    const auto finite = [](double value) { return std::isfinite(value) ? value : 0; };
    const bool there = stream.OpenBlock() && stream.BytesLeft();
    if (there) {
        kind = stream.GetLong();
        flags = stream.GetDWord() & ~kPassingStates;
        width = stream.GetLong();
        color = stream.GetDWord();
        for (CCharPoint* anchor : {&anchor1, &anchor2}) {
            anchor->tm = stream.GetDWord();
            anchor->pr = stream.GetDouble();
        }
        percent = finite(stream.GetDouble());
        factor = finite(stream.GetDouble());
        penStyle = stream.GetLong();
        LimitPen();
        for (CCharPoint* anchor : {&anchor1, &anchor2}) anchor->rank = std::max(stream.GetLong(), 0);
    }
    stream.CloseBlock();
    return there;
}
