// Where history and live trades meet, in minute bars. A history answer ends within a second that nobody tells, and live trades are heard
// from another one on; between them trades would be missing or counted twice. So the bars from the last one of the history on are made
// anew, from the trades up to the first live second and the live ones since then.
#pragma once
#include "quillmod/bars/BarBuilder.h"
#include "quillmod/history/BarSet.h"
#include "quillmod/include/HistoryEnd.h"
#include "quillmod/ticks/TicGap.h"

#include <algorithm>

class LiveJoin : private TicGap::Owner {
public:
    class Owner {
    public:
        virtual bool TakesTrade(int32_t barStart) const = 0;
        virtual void OnJoined(int32_t from, const BarSet& bars) = 0; // the whole truth from that time on

    protected:
        ~Owner() = default;
    };

    LiveJoin(ManagerServices& manager, const CBarBuilder& builder, Owner& owner, const char* symbol, IBar::EINTERVAL interval);

    void Begin(int32_t from, const IBar* last, bool splitAdjust); // with the history's last bar, before the quote's next update
    void End();
    int32_t OldestUnsure(int32_t time) const { return (m_gap.IsOpen() || m_undecided) && m_from ? std::min(m_from, time) : time; }
    void OnQuote(const IQuote& quote);
    bool IsInHistory(int32_t barStart); // the quote lags, and this trade is in a bar that the history had whole
    bool IsFetched(int32_t time) const { return m_gap.IsFetched(time); }
    void OnTrade(const CGenericBar& bar, int32_t time);

private:
    std::shared_ptr<CTicRequest> MakeGapRequest(int32_t heardFrom) override;
    void OnGapFilled(const std::vector<CInternalTic>& tics) override;
    bool JoinOverEmptyGap();
    void Join(BarSet& bars);

    ManagerServices& m_manager;
    const CBarBuilder& m_builder;
    Owner& m_owner;
    TicGap m_gap;
    bool m_splitAdjust = false;
    HistoryEnd m_history;
    int32_t m_from = 0;
    uint32_t m_historyVolume = 0; // of the bar that starts there
    int32_t m_historyTime = 0;    // when it came
    bool m_undecided = false;     // whether the gap was really empty; until the quote has passed that time
    BarSet m_live;                // since the first live second
};
