#include "ravolt/panes/ChartPrefPool.h"

#include "ECommon/StreamData.h"
#include "platform/core/include/Paths.h"
#include "ravolt/base/Profile.h"

constexpr int32_t kVersion = 1;

CChartPrefPool& ChartPrefs() {
    static CChartPrefPool pool;
    return pool;
}

std::string ChartPrefsFile() { return PathJoin(GetProgramFolder(), "ChartPrefs.dat"); }

const VScaleState* CChartPrefPool::Lookup(const std::string& expression) const {
    const auto found = m_items.find(expression);
    return found != m_items.end() ? &found->second : nullptr;
}

void CChartPrefPool::Load(StreamData& stream) {
    RemoveAll();
    stream.OpenBlock();
    const int32_t count = stream.GetLong(), version = stream.GetLong();
    if (version == kVersion && stream.OpenBlock()) {
        for (int32_t i = 0; i < count && stream.BytesLeft(); ++i) {
            stream.OpenBlock();
            VScaleState& state = m_items[stream.GetString()];
            state = {};
            stream.OpenBlock();
            state.autoscale = stream.GetLong();
            state.info.dMax = stream.GetDouble();
            state.info.dMin = stream.GetDouble();
            state.info.dRange = stream.GetDouble();
            state.info.iExtraPixMax = stream.GetShort();
            state.info.iExtraPixMin = stream.GetShort();
            state.info.pricetype = stream.GetByte();
            state.logMax = stream.GetDouble();
            state.logMin = stream.GetDouble();
            state.logRange = stream.GetDouble();
            stream.CloseBlock();
            stream.CloseBlock();
        }
        stream.CloseBlock();
    }
    stream.CloseBlock();
}

void CChartPrefPool::Save(StreamData& stream) const {
    stream.OpenBlock();
    stream.PutLong(GetCount());
    stream.PutLong(kVersion);
    stream.OpenBlock();
    for (const auto& [expression, state] : m_items) {
        stream.OpenBlock();
        stream.PutString(expression);
        stream.OpenBlock();
        stream.PutLong(state.autoscale);
        stream.PutDouble(state.info.dMax);
        stream.PutDouble(state.info.dMin);
        stream.PutDouble(state.info.dRange);
        stream.PutShort(state.info.iExtraPixMax);
        stream.PutShort(state.info.iExtraPixMin);
        stream.PutByte(state.info.pricetype);
        stream.PutDouble(state.logMax);
        stream.PutDouble(state.logMin);
        stream.PutDouble(state.logRange);
        stream.CloseBlock();
        stream.CloseBlock();
    }
    stream.CloseBlock();
    stream.CloseBlock();
}
