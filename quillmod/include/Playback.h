// Plug-ins that serve recorded bars and fixed quotes from files in place of the feeds. The host owns them and takes them out of the
// manager before it deletes them.
#pragma once
#include "quillmod/include/IBarSet.h"
#include "quillmod/include/IQuote.h"

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

class BarHistoryPlaybackBarSet;
class ManagerServices;
class Quillmod;
namespace Plugins::Playback {
class QuoteSource;
}

class BarHistoryPlaybackBar : public IBar {
public:
    BarHistoryPlaybackBar() = default;
    explicit BarHistoryPlaybackBar(EINTERVAL interval) : m_interval(interval) {}
    explicit BarHistoryPlaybackBar(const IBar& bar);
    // Low and high are the least and the greatest of the four prices.
    BarHistoryPlaybackBar(EINTERVAL interval, double price1, double last, double price3, double open, uint32_t volume, int32_t startTime,
                          int32_t endTime);

    EINTERVAL GetInterval() const override { return m_interval; }
    double GetMultiplierValue() const override { return 1; }
    double GetLow() const override { return m_low; }
    double GetLast() const override { return m_last; }
    double GetHigh() const override { return m_high; }
    double GetOpen() const override { return m_open; }
    double GetOpenInterest() const override { return m_openInterest; }
    uint32_t GetVolume() const override { return uint32_t(std::min<double>(m_volume, UINT32_MAX)); }
    double GetFullVolume() const override { return m_volume; }
    int32_t GetStartTime() const override { return m_startTime; }
    int32_t GetEndTime() const override { return m_endTime; }
    int GetTickIndex() const override { return 0; }

    void SetLow(double v) { m_low = v; }
    void SetLast(double v) { m_last = v; }
    void SetHigh(double v) { m_high = v; }
    void SetOpen(double v) { m_open = v; }
    void SetVolume(double v) { m_volume = v; }
    void SetStartTime(int32_t v) { m_startTime = v; }
    void SetEndTime(int32_t v) { m_endTime = v; }

private:
    EINTERVAL m_interval{};
    double m_low = 0, m_last = 0, m_high = 0, m_open = 0, m_openInterest = 0, m_volume = 0;
    int32_t m_startTime = 0, m_endTime = 0;
};

class BarHistoryPlaybackPlugin : public IBarSetPlugin {
public:
    using Naming = std::function<std::string(const std::string&)>;
    // The naming turns symbols as the user writes them into those that the host subscribes.
    explicit BarHistoryPlaybackPlugin(Quillmod* manager, Naming naming = std::identity());
    ~BarHistoryPlaybackPlugin() override;

    // Lines of "symbol;interval;path"; the file lies beside the program, or where its name says. Answers what was not taken, each with
    // file, line and reason: the feeds serve those symbols, which the user must know.
    [[nodiscard]] std::vector<std::string> loadConfigurationFile(const char* fileName);
    void WithholdRefused(); // from now on those symbols have no bars at all: for a host whose user isn't there to read why

    bool addSymbol(const char* symbol, IBar::EINTERVAL interval, const char* path);
    bool addSymbol(const char* symbol, IBar::EINTERVAL interval, const std::vector<BarHistoryPlaybackBar>& bars); // oldest first

    bool HasSymbol(const std::string& symbol) const;                     // as the user writes it; bars of any interval
    int GetDecimals(const char* symbol, IBar::EINTERVAL interval) const; // that its prices need, as far as there is room
    int CanHandleSymbol(const char* symbol, IBar::EINTERVAL interval) override;
    IBarSet* SubscribeBars(const char* symbol, IBar::EINTERVAL interval, IBarListener* listener, IBarSubscriptionOptions* options) override;
    int UnsubscribeBars(IBarSet* set, IBarListener* listener) override;

private:
    using Series = std::vector<BarHistoryPlaybackBar>;
    std::vector<std::string> AddListed(const std::string& line, const std::string& place);  // answers why not
    std::shared_ptr<const Series> Find(const char* symbol, IBar::EINTERVAL interval) const; // an empty one when its bars are withheld

    ManagerServices* m_manager; // null for a manager of another make, which gets no sets
    Naming m_naming;
    std::map<std::pair<std::string, IBar::EINTERVAL>, std::shared_ptr<const Series>> m_series; // shared with the sets
    std::vector<BarHistoryPlaybackBarSet*> m_sets;
    std::set<std::string> m_refused; // symbols; an empty one stands for all, when the list doesn't tell which
    bool m_withholdsRefused = false;
};

class QuotePlaybackPlugin : public IQuotePlugin {
public:
    QuotePlaybackPlugin(Quillmod* manager, const char* fileName); // an XML file beside the program; throws without a manager
    QuotePlaybackPlugin(QuotePlaybackPlugin&& other) noexcept;
    QuotePlaybackPlugin& operator=(QuotePlaybackPlugin&& other) noexcept;
    ~QuotePlaybackPlugin() override;

    int CanHandleSymbol(const char* symbol) override;
    IQuote* SubscribeQuote(const char* symbol, IQuoteListener* listener, int flags) override;
    IQuote* SnapQuote(const char* symbol, IQuoteListener* listener, int flags) override;
    int UnsubscribeQuote(const char* symbol, IQuoteListener* listener) override;
    int UnsubscribeQuote(IQuote* quote, IQuoteListener* listener) override;

private:
    std::unique_ptr<Plugins::Playback::QuoteSource> m_source; // none when the file cannot be read
};
