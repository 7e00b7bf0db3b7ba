// The stock splits of every symbol, from corpacts.tab.
#pragma once
#include "quillmod/include/IMarketInfo.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

struct SplitEntry {
    int32_t time = 0; // the end of the day before which prices are rescaled
    int32_t numerator = 1, denominator = 1;
};
using SplitMap = std::map<std::string, std::vector<SplitEntry>, std::less<>>; // ascending by time
bool ReadSplitTable(const std::string& path, SplitMap& splits);

// A snapshot of one symbol's splits; later tables don't change it.
class InternalSymbolSplitContainer final : public ISymbolSplitContainer {
public:
    explicit InternalSymbolSplitContainer(std::vector<SplitEntry> splits) : m_splits(std::move(splits)) {}
    double AdjustValue(double value, int32_t time) const override;
    void AdjustValues(double* values, int count, int32_t time) const override;
    double UnadjustValue(double value, int32_t time) const override;
    void UnadjustValues(double* values, int count, int32_t time) const override;
    int GetSplitCount() const override { return int(m_splits.size()); }
    bool GetSplit(int index, int32_t& time, int32_t& numerator, int32_t& denominator) const override;

private:
    std::vector<SplitEntry> m_splits;
};
