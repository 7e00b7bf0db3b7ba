#include "quillmod/plugins/options/StockOptionSets.h"

#include "quillmod/include/ParsedSymbol.h"
#include "quillmod/manager/Logging.h"
#include "quillmod/plugins/options/OptionNames.h"

#include <utility>

static void TraceConversion(const std::string& symbol, const std::string& name) {
    if (name.empty())
        TraceMessage("Convertion failed\n");
    else
        TraceMessage("Convertion completed: %s -> %s\n", symbol, name);
}

// Days are kept under the name with the month, minutes under the one with two letters.
bool StockOptionBarSet::Serves(std::string_view symbol, IBar::EINTERVAL interval) {
    const bool isOtherName = IsDWM(interval) ? IsOptionCode(symbol) : interval > 0 && IsOptionName(symbol);
    return isOtherName ? IsParsedOption(symbol) : IsDatedOption(symbol);
}

std::string StockOptionBarSet::Key(std::string_view symbol, IBar::EINTERVAL interval, const IBarSubscriptionOptions& options) {
    return Format("%s,%i,%i,%i,%i,%i,%i,%i,%i,%i,%i,%i,%i,%i,%g", symbol, interval, options.GetBarCount() > 0 ? -1 : options.GetStartTime(),
                  options.GetRealTime() ? -1 : options.GetEndTime(), options.GetBarCount(), options.GetOptionSwitch(),
                  options.GetSessionStartHour(), options.GetSessionStartMinute(), options.GetSessionEndHour(),
                  options.GetSessionEndMinute(), options.GetSessionFilter(), options.GetMidnightSwitch(), options.GetRealTime(),
                  options.GetMultiplier(), options.GetMultiplierValue());
}

StockOptionBarSet::StockOptionBarSet(CInternalManager& manager, const char* symbol, IBar::EINTERVAL interval,
                                     const IBarSubscriptionOptions& options)
    : RelayedBarSet(manager, symbol, interval, options) {
    m_options.SetSplitAdjust(0).SetUseSettlement(0);
    TraceMessage("Created; Symbol = %s; Interval = %i; This = 0x%.8x\n", symbol, interval, reinterpret_cast<uintptr_t>(this));
}

bool StockOptionBarSet::Start() {
    TraceMessage("Converting from %s\n...", m_symbol);
    return IsDWM() ? m_converter.ConvertForDailyBars(m_symbol) : IsIntraday() && m_converter.ConvertToShortName(m_symbol);
}

void StockOptionBarSet::Close() {
    m_converter.Cancel();
    RelayedBarSet::Close();
}

void StockOptionBarSet::OnNameConverted(const std::string& name) {
    TraceConversion(m_symbol, name);
    if (name.empty()) return Fail(kErrorNotConverted);
    const std::string asked = IsDWM() ? MakeWholeStrikeName(name) : name;
    const bool requested = SubscribeInner(asked, RouteOf(Serves(asked, m_interval)));
    TraceMessage("%s: Symbol = %s; Interval = %i\n", requested ? "Requested" : "Request failed", asked, m_interval);
    if (!requested) Fail(kErrorNotConverted);
}

bool StockOptionTicSet::Serves(std::string_view symbol) { return IsDatedOption(symbol) && symbol.find('}') == symbol.npos; }

std::string StockOptionTicSet::Key(std::string_view symbol, const TicSubscriptionOptions& options) {
    return Format("%s,%i,%i,%i,%i,%i,%i,%i,%i,%i,%i", symbol, options.GetTicCount() > 0 ? -1 : options.GetStartTime(),
                  options.GetRealTime() ? -1 : options.GetEndTime(), options.GetTicCount(), options.GetHour(), options.GetMinute(),
                  options.GetRealTime(), options.GetFilter(), options.GetFormT(), options.GetTradesOnly(), options.GetQuotesOnly());
}

void StockOptionTicSet::AddListener(ITicListener* listener) {
    IAutoLock lock(this);
    if (!m_listeners.Add(listener) || !IsComplete()) return;
    m_lateListeners.push_back(listener);
    m_nextPump.Start();
}

bool StockOptionTicSet::Start() {
    TraceMessage("Converting from %s\n...", m_symbol);
    return m_converter.ConvertToShortName(m_symbol);
}

void StockOptionTicSet::Close() {
    m_converter.Cancel();
    m_nextPump.Stop();
    ForwardingTicSet::Close();
}

void StockOptionTicSet::OnNameConverted(const std::string& name) {
    TraceConversion(m_symbol, name);
    if (name.empty() || !SubscribeInner(name, RouteOf(Serves(name)))) Fail(kErrorNotConverted);
}

void StockOptionTicSet::TellLateListeners() {
    IAutoLock lock(this);
    for (ITicListener* listener : std::exchange(m_lateListeners, {})) {
        const auto listens = [&] { return !IsClosed() && m_listeners.Has(listener); };
        if (GetLastError()) {
            if (listens()) listener->OnTicError(this, GetLastError());
            continue;
        }
        if (listens()) listener->OnTicBackFill(this);
        if (listens() && IsComplete()) listener->OnTicBackFillComplete(this);
    }
}
