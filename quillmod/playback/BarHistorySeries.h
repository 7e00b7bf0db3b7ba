// The recorded series of a bar-playback plug-in, shared with the sets that it has given out.
#pragma once
#include "quillmod/include/Playback.h"

#include <map>
#include <string>
#include <utility>
#include <vector>

class BarHistoryPlaybackDataProvider {
public:
    virtual ~BarHistoryPlaybackDataProvider() = default;
    virtual uint32_t getBarCountAvailable(const char* symbol, IBar::EINTERVAL interval) const = 0;
    // Both insert in front of what `bars` holds and leave out what lies outside the options' session. Positions count from the newest bar.
    virtual bool selectBars(const char* symbol, IBar::EINTERVAL interval, int32_t start, int32_t end, const IBarSubscriptionOptions& options,
                            std::vector<BarHistoryPlaybackBar>& bars) const = 0;
    virtual bool selectBars(const char* symbol, IBar::EINTERVAL interval, uint32_t first, uint32_t last,
                            const IBarSubscriptionOptions& options, std::vector<BarHistoryPlaybackBar>& bars) const = 0;
};

class BarHistorySeries : public BarHistoryPlaybackDataProvider {
public:
    bool Add(const char* symbol, IBar::EINTERVAL interval, std::vector<BarHistoryPlaybackBar> bars); // the first series of a key stays
    bool Has(const char* symbol, IBar::EINTERVAL interval) const;
    uint32_t getBarCountAvailable(const char* symbol, IBar::EINTERVAL interval) const override;
    bool selectBars(const char* symbol, IBar::EINTERVAL interval, int32_t start, int32_t end, const IBarSubscriptionOptions& options,
                    std::vector<BarHistoryPlaybackBar>& bars) const override;
    bool selectBars(const char* symbol, IBar::EINTERVAL interval, uint32_t first, uint32_t last, const IBarSubscriptionOptions& options,
                    std::vector<BarHistoryPlaybackBar>& bars) const override;

private:
    std::map<std::pair<std::string, IBar::EINTERVAL>, std::vector<BarHistoryPlaybackBar>> m_series; // oldest bar first
};

bool ReadBarFile(const std::string& path, IBar::EINTERVAL interval, std::vector<BarHistoryPlaybackBar>& bars);
