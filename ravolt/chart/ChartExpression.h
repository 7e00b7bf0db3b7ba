// The expression of a chart: takes a new one as far as the links allow, asks for its data, and says what the chart waits for or why it is
// empty. Owned by the chart's window.
#pragma once
#include "ravolt/base/BASFilterDialog.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/PendingExpression.h"
#include "ravolt/chart/ChartTimer.h"
#include "ravolt/quotes/ExpressionQuote.h"

class EChartView;
class MapSymbol_FindTagOrChain;

class ChartExpression {
public:
    explicit ChartExpression(EChartView& view);
    ~ChartExpression();

    bool SetExpression(const std::string& text, bool forced, bool linkOnly);
    bool TakeParts(ExprLink::Wanted wanted, const std::string& text, bool tellUnknown); // one that has ended stays over without a symbol
    bool ChangeExpr(const std::string& text, bool tellUnknown); // false: it is pending, or unknown, like the next one
    bool ChangeExprByUser(const std::string& text, bool tellUnknown);
    void Restore(const std::string& text, int32_t lastDay); // from a workspace
    void Retry();                                           // a pending one
    void OnFilter();
    bool LeavesOutTrades() const { return m_tickFilter.m_options.LeavesOutTrades(); } // from a chart of ticks

    bool IsPending() const { return !m_pending.Text().empty(); }
    std::string Asked() const;                               // the pending one, else that of the bars, as the service writes it
    std::string Kept() const;                                // the same as the user knows it
    std::string Shown() const;                               // that of the bars, as the user knows it
    std::string Symbol(bool mapped) const;                   // of the bars, "" without any; mapped: the name that the service knows
    const std::string& Applied() const { return m_strExpr; } // last, with the filter
    int32_t StoredLastDay() const { return m_quote.StoredLastDay(); }
    DlgBASFilter& TickFilter() { return m_tickFilter; }
    std::string Interval() const; // as the expression bar writes it
    void ShowInToolbar() const;
    void UpdateCaption();
    void ShortenPriceText(std::string& text) const;                              // two decimals for shares, when wanted
    std::string WithDecimals(const std::string& price, uint8_t priceType) const; // all of them for currencies

    const std::string& Notice() const { return m_strNotice; }
    void AwaitAnswer(); // data were asked for
    void OnPrices();    // they may have come

private:
    void NoteSessions(const std::string& text);
    void OnRefused(const std::string& text, bool tellUnknown);
    void End(const std::string& text);
    void CheckAnswer();
    std::string NoPricesNotice() const;
    void ShowNotice();

    EChartView& m_view;
    DlgBASFilter m_tickFilter;
    ExpressionQuote m_quote{[this] { End(Kept()); }};
    std::string m_strExpr;
    bool m_allSessions = false;                             // of its bars of minutes, also while it shows others
    std::unique_ptr<MapSymbol_FindTagOrChain> m_pSymbolMap; // of one that has other names
    PendingExpression m_pending{[this] { Retry(); }};
    bool m_bTellUnknown = false;
    std::string m_strNotice;   // as it is drawn
    std::string m_strWhyEmpty; // of a record set without prices
    ChartTimer m_answerTimer;
};
