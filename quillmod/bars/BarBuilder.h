// Turns each update of a symbol's quote into one bar, which the subscription merges into its newest one.
#pragma once
#include "quillmod/bars/BarGrid.h"
#include "quillmod/history/Bar.h"
#include "quillmod/include/IQuote.h"

#include <string>
#include <utility>
#include <vector>

class Quillmod;

class IBarBuilder {
public:
    virtual void OnBarUpdate(CGenericBar* bar) = 0; // the bar lives for this call only

protected:
    ~IBarBuilder() = default;
};

struct QuoteSample {
    QuoteSample(Quillmod* manager, const IQuote* quote);
    double price = 0, totalVolume = 0, tradeSize = 0;
    double newVolume = 0;       // since the sample before
    bool missedTrades = false;  // as after an outage
    int32_t time = 0, date = 0; // date: yyyymmdd, 0 when not known
    int32_t day = 0;            // where it begins; for bars of whole days
    const IQuote* quote;
};

class CBarBuilder {
public:
    CBarBuilder(const char* symbol, IBar::EINTERVAL interval, int sessionHour, int sessionMinute);
    void AddListener(IBarBuilder* listener) { m_listeners.push_back(listener); }
    void OnQuote(const QuoteSample& sample);
    CGenericBar MakeBar(const QuoteSample& sample) const;
    CGenericBar MakeMinuteBar(int32_t time, double price, double size) const; // of a single trade
    const BarGrid& GetGrid() const { return m_grid; }

protected:
    std::string m_symbol;
    IBar::EINTERVAL m_interval;

private:
    std::vector<IBarBuilder*> m_listeners;
    BarGrid m_grid;
};

class CAutoBarBuilder : public CBarBuilder, public IQuoteListener {
public:
    CAutoBarBuilder(Quillmod* manager, const char* symbol, IBar::EINTERVAL interval, int enabled, int sessionHour, int sessionMinute);
    CAutoBarBuilder(const CAutoBarBuilder&) = delete;
    CAutoBarBuilder& operator=(const CAutoBarBuilder&) = delete;
    virtual ~CAutoBarBuilder() { Stop(); }
    void Start();
    void Stop();
    void OnQuoteUpdate(IQuote* quote) override;
    // Whether the day on which it was started has ended with trades that nobody heard. Told once, with the first trade of a later day.
    bool TakeUnheardEnd() { return std::exchange(m_endedUnheard, false); }

private:
    int32_t DayOf(const QuoteSample& sample) const;
    bool IsLaterImage(const IQuote& quote);
    void LookForMissedTrades(QuoteSample& sample);

    Quillmod* m_manager;
    IQuote* m_quote = nullptr;
    int m_enabled;
    int32_t m_countedDay = 0; // whose volume is counted so far
    double m_countedVolume = 0;
    bool m_awaitsTrade = false; // since the session went on when the quote was last looked at
    bool m_endedUnheard = false;
};
