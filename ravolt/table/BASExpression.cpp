// How a table takes a new expression, asks for its records and names itself.
#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "client/include/MapSymbol.h"
#include "platform/core/include/Services.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/panes/RecSetCurve.h"
#include "ravolt/table/BASView.h"

namespace {

constexpr size_t kLongestExpression = 12003;
enum MappedName { kSecondName = 2, kNameWithInterval = 3, kThirdName = 4 };

template <class Read> std::string TextFrom(Read read) {
    std::string text(kLongestExpression + 1, '\0');
    return read(text.data(), int(text.size())) ? text.c_str() : "";
}

std::string SymbolOf(const TRecordSet& set) {
    return TextFrom([&](char* text, int size) { return set.GetExpr(text, size, false, nullptr); });
}

std::string IntervalOf(const TRecordSet& set, bool longForm) {
    return TextFrom([&](char* text, int size) { return set.GetIntervalString(text, size, longForm); });
}

bool ReadsDataManagerTicks(const TRecordSet* set) { return set && std::string_view(set->GetOperatorClassName()) == "OpBidAskSales2"; }

} // namespace

bool EBASView::SetExpression(const std::string& text, bool forced, bool linkOnly) {
    const bool active = Frame().IsTopView(this) && Frame().IsAppActive();
    return TakeParts(m_link.Wants(forced, linkOnly, active), text, active && !forced);
}

bool EBASView::TakeParts(ExprLink::Wanted wanted, const std::string& text, bool tellUnknown) {
    if (!wanted.symbol && !wanted.interval) return false;
    const bool takesSymbol = wanted.symbol && !SymbolPart(text).empty(), isOther = takesSymbol && m_quote.LeaveForLinked();
    std::string next;
    const bool changed = TakeExprParts(wanted, next, text, AskedExpression()) || isOther;
    if (!takesSymbol && m_quote.HasEnded()) {
        if (changed && !IsTape()) {
            Frame().MarkWorkspaceDirty();
            End(next);
        }
        return false;
    }
    const bool wasUnknown = !m_pending.Text().empty() && !m_pending.IsWaiting(); // it may be asked for again
    if ((!changed && !wasUnknown) || Trim(SymbolPart(next)).empty()) return false;
    Frame().MarkWorkspaceDirty();
    return ChangeExpr(next, tellUnknown);
}

// A tape always asks for ticks, a table of bars never.
std::string EBASView::RequestFor(const std::string& text, std::unique_ptr<MapSymbol_FindTagOrChain>& map) const {
    std::string request = WithTickNumber(text);
    if (IsTape())
        request = SymbolPart(text) + ",0";
    else if (IsTickExpression(request))
        request[FindTopLevelComma(request) + 1] = '1';
    else if (FindTopLevelComma(request) == std::string::npos)
        request += ',';

    map = std::make_unique<MapSymbol_FindTagOrChain>();
    if (map->Set(request.c_str(), 1))
        request = IsTape() ? map->getFullOutFront() : map->getOutChain();
    else
        map.reset();
    const auto hasAllSessions = [](const std::string& expression) { return expression.find(kAllSessions) != std::string::npos; };
    if (HasAllSessionTicks() && hasAllSessions(text) && !hasAllSessions(request)) request += kAllSessions;
    return request + m_options.Parameters();
}

bool EBASView::ChangeExpr(const std::string& given, bool tellUnknown) {
    const std::string text = given.substr(0, kLongestExpression);
    std::unique_ptr<MapSymbol_FindTagOrChain> map;
    const std::string request = RequestFor(text, map);
    m_quote.Open(Upper(Trim(SymbolPart(text))));

    Globals().SetRecordSetCreationFlag(true); // the data manager's own ticks, with their codes and exchanges
    TRecordSet* set = pArkwellClient->CreateTRecordSet(request.c_str());
    Globals().SetRecordSetCreationFlag(false);
    if (!set) {
        OnRefused(text, tellUnknown);
        return false;
    }

    m_pending.Forget();
    const std::string before = m_records.Set() ? SymbolOf(*m_records.Set()) : "";
    m_expression = text;
    m_symbolMap = std::move(map);
    m_endsInPast = m_options.goTo.on && m_options.goTo.time <= pArkwellClient->GetServerETime() && !ReadsDataManagerTicks(set);
    m_selection.Clear(); // the new set numbers its records anew
    m_selectAnchor.reset();
    ClearHighlight();
    const std::string symbol = SymbolOf(*set);
    m_records.Adopt(set, symbol, m_endsInPast);
    if (!symbol.empty()) {
        Frame().AddRecentSymbol(symbol);
        if (NamesItsSymbol(*this, before, symbol)) Frame().ShowExpressionInToolbar(symbol);
    }
    UpdateTitle();
    ShowRecords();
    return true;
}

void EBASView::Refresh() {
    if (m_records.Set()) ChangeExpr(m_pending.IsWaiting() ? m_pending.Text() : m_expression, false);
}

// Behind a time that was gone to, the present records have no more.
void EBASView::ReturnToLiveEnd() {
    if (m_options.goTo.on || m_options.range.on) {
        m_options.goTo.on = m_options.range.on = 0;
        Frame().MarkWorkspaceDirty();
    }
    Refresh();
}

void EBASView::End(const std::string& text) {
    m_quote.Close();
    m_symbolMap.reset();
    m_selection.Clear();
    m_selectAnchor.reset();
    ClearHighlight();
    m_records.Release();
    m_pending.Refuse(text, ExpressionQuote::EndNotice(text));
    ShowRecords();
}

// A table that shows something stays with it when the new symbol is unknown. An empty one keeps the text, so that saving loses nothing.
void EBASView::OnRefused(const std::string& text, bool tellUnknown) {
    m_tellUnknown = tellUnknown;
    const bool unknown = !m_pending.Refused(text);
    const std::string notice = m_pending.Notice();
    if (unknown && tellUnknown) Frame().TellRefusal(notice);
    if (unknown && m_records.Set()) {
        const std::string before = m_pending.TakeOvertaken();
        m_pending.Forget();
        if (before.empty())
            m_quote.Open(Upper(Trim(SymbolPart(m_expression))));
        else
            ChangeExpr(before, false);
        if (!tellUnknown) Frame().SetNote(notice);
        TakeBackRefused(*this, notice, [this] { ShowInToolbar(GetExprNoParams()); });
    }
    if (m_notice != EmptyReason()) ShowRecords();
}

// ---- Texts

bool EBASView::IsBidAskSales2() const { return ReadsDataManagerTicks(m_records.Set()); }

std::string EBASView::GetExprNoParams() const {
    const TRecordSet* set = m_records.Set();
    const std::string symbol = set ? SymbolOf(*set) : "";
    return symbol.empty() ? "" : symbol + "," + IntervalOf(*set, false);
}

std::string EBASView::AskedExpression() const { return m_pending.Text().empty() ? GetExprNoParams() : m_pending.Text(); }

std::string EBASView::ShownExpression() const {
    return m_symbolMap && !IsTape() ? m_symbolMap->GetName(kNameWithInterval) : GetExprNoParams();
}

std::string EBASView::KeptExpression() const { return m_pending.Text().empty() ? ShownExpression() : m_pending.Text(); }

void EBASView::UpdateTitle() {
    if (!GetDocument()) return;
    const TRecordSet* set = m_records.Set();
    if (!set) {
        if (!m_pending.Text().empty()) GetDocument()->SetTitle("(" + m_pending.Text() + ")");
        return;
    }
    const CTRecordSetLocker lock(set);
    std::string title = TextFrom([&](char* text, int size) { return set->GetTitle(text, size); });
    std::string symbol = SymbolOf(*set), longInterval = IntervalOf(*set, true);
    if (m_symbolMap && !IsTape()) {
        if (const std::string name = m_symbolMap->GetName(kThirdName); name != "-") title = name;
        symbol = m_symbolMap->GetName(kSecondName);
    }
    if (const size_t comma = title.rfind(','); IsTape() && comma != std::string::npos) { // the name may have commas of its own
        longInterval = title.substr(comma);
        title = Trim(title.substr(0, comma));
    }
    std::string caption = Frame().FormatChildWindowTitle(title, symbol, longInterval, IntervalOf(*set, false));
    if (IsTape()) caption += m_options.Description();
    if (m_standsStill) caption = "(scrolled back) " + caption; // the end of a long title is cut off
    if (caption != GetDocument()->GetTitle()) GetDocument()->SetTitle(caption);
}

// ---- Expressions to and from elsewhere

std::string EBASView::Interval() const { return IsTape() ? "" : IntervalWithSessions(KeptExpression()); }

// A tape has no interval for the other windows: those that always follow the bar's would show ticks, too.
void EBASView::ShowInToolbar(const std::string& expression, bool topViewOnly) const {
    Frame().ShowExpressionInToolbar(IsTape() ? SymbolPart(expression) : expression,
                                    {.topViewOnly = topViewOnly, .lastDay = m_quote.StoredLastDay()});
}

void EBASView::OnActivateView(BOOL activate, CView* active, CView* inactive) {
    GridView::OnActivateView(activate, active, inactive);
    if (!activate) return Frame().EnableToolbarSymbol(true); // there may be no other window that frees it
    std::string text = AskedExpression();
    if (const MapSymbol_FindTagOrChain map(text.c_str(), Prefs().SymbolMapping()); map) text = map.GetName(kNameWithInterval);
    if (!text.empty()) ShowInToolbar(text, m_link.FollowsOptions());
    Frame().EnableToolbarSymbol(!m_link.FollowsOptions());
}

DROPEFFECT EBASView::OnDragOver(CDataObject& data, DWORD, CPoint) {
    return data.IsDataAvailable(CF_TEXT) ? DROPEFFECT_COPY : DROPEFFECT_NONE;
}

BOOL EBASView::OnDrop(CDataObject& data, DROPEFFECT effect, CPoint) {
    const std::string text = Trim(data.GetData(CF_TEXT));
    if (effect != DROPEFFECT_COPY || text.empty()) return FALSE;
    TakeParts({.symbol = true, .interval = false}, text, true);
    return TRUE;
}
