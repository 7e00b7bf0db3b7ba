#include "quillmod/plugins/options/StockOptionSets.h"

#include "quillmod/base/Logging.h"
#include "quillmod/include/ParsedSymbol.h"
#include "quillmod/plugins/options/OptionNames.h"

#include <utility>

static void TraceConversion(const std::string& symbol, const std::string& name) {
    if (name.empty())
        TraceMessage("Convertion failed\n");
    else
        TraceMessage("Convertion completed: %s -> %s\n", symbol, name);
}

static std::string RangeText(const char* unit, int count, int32_t start, int32_t end) {
    return count == -1 ? Format("%u - %u", start, end) : Format("%s = %i", unit, count);
}

static void TraceFill(const char* state, int count) { TraceMessage("%s Fill; Count = %i\n", state, count); }
static void TraceError(int code) { TraceMessage("Error; Code = %i\n", code); }
static void TraceEnd(const void* set) { TraceMessage("Destroyed; This = 0x%.8x\n", TracedAddress(set)); }

// --- Bars ---

// Days are kept under the name with the month, minutes under the one with two letters.
bool StockOptionBarSet::Serves(std::string_view symbol, IBar::EINTERVAL interval) {
    const bool isOtherName = IsDWM(interval) ? IsOptionCode(symbol) : interval > 0 && IsOptionName(symbol);
    return isOtherName ? IsParsedOption(symbol) : IsDatedOption(symbol);
}

// The last two options change no bar, but the manager tells subscriptions apart by them and cannot share one set under two keys.
std::string StockOptionBarSet::Key(std::string_view symbol, IBar::EINTERVAL interval, const IBarSubscriptionOptions& options) {
    return Format("%s,%i,%i,%i,%i,%i,%i,%i,%i,%i,%i,%i,%i,%i,%g,%i,%i", symbol, interval,
                  options.GetBarCount() > 0 ? -1 : options.GetStartTime(), options.GetRealTime() ? -1 : options.GetEndTime(),
                  options.GetBarCount(), options.GetOptionSwitch(), options.GetSessionStartHour(), options.GetSessionStartMinute(),
                  options.GetSessionEndHour(), options.GetSessionEndMinute(), options.GetSessionFilter(), options.GetMidnightSwitch(),
                  options.GetRealTime(), options.GetMultiplier(), options.GetMultiplierValue(), options.GetSplitAdjust(),
                  options.GetUseSettlement());
}

StockOptionBarSet::StockOptionBarSet(ManagerServices& manager, const char* symbol, IBar::EINTERVAL interval,
                                     const IBarSubscriptionOptions& options)
    : RelayedBarSet(manager, symbol, interval, options) {
    m_options.SetSplitAdjust(0).SetUseSettlement(0);
    TraceMessage("Created; Symbol = %s; Interval = %i; This = 0x%.8x\n", symbol, interval, TracedAddress(this));
}

StockOptionBarSet::~StockOptionBarSet() { TraceEnd(this); }

void StockOptionBarSet::AddListener(IBarListener* listener) {
    const int before = GetListenerCount();
    RelayedBarSet::AddListener(listener);
    if (GetListenerCount() > before)
        TraceMessage("Add BarListener = 0x%.8x; Count = %i;\n", TracedAddress(listener), GetListenerCount());
    else if (listener)
        TraceMessage("BarListener = 0x%.8x already exist\n", TracedAddress(listener));
}

void StockOptionBarSet::RemoveListener(IBarListener* listener) {
    const int before = GetListenerCount();
    RelayedBarSet::RemoveListener(listener);
    if (GetListenerCount() < before) TraceMessage("Remove BarListener = 0x%.8x; Count = %i\n", TracedAddress(listener), GetListenerCount());
}

bool StockOptionBarSet::Start() {
    TraceMessage("Converting from %s\n...", m_symbol);
    return IsDWM() ? m_converter.ConvertForDailyBars(m_symbol) : IsIntraday() && m_converter.ConvertToShortName(m_symbol);
}

void StockOptionBarSet::Close() {
    m_converter.Cancel();
    if (GetInner()) TraceMessage("Unsubscribed from bars for %s (0x%.8x)\n", GetInner()->GetSymbol(), TracedAddress(GetInner()));
    RelayedBarSet::Close();
}

void StockOptionBarSet::OnNameConverted(const std::string& name) {
    TraceConversion(m_symbol, name);
    if (name.empty()) return Fail(kErrorNotConverted);
    const std::string asked = IsDWM() ? MakeWholeStrikeName(name) : name;
    const bool requested = SubscribeInner(asked, RouteOf(Serves(asked, m_interval)));
    TraceMessage("%s: Symbol = %s; Interval = %i; %s\n", requested ? "Requested" : "Request failed", asked, m_interval,
                 RangeText("Bars", m_options.GetBarCount(), m_options.GetStartTime(), m_options.GetEndTime()));
    if (!requested) Fail(kErrorNotConverted);
}

void StockOptionBarSet::OnBackFill(IBarSet* inner) {
    TraceFill("Partial", GetCount());
    RelayedBarSet::OnBackFill(inner);
}

void StockOptionBarSet::OnBackFillComplete(IBarSet* inner) {
    TraceFill("Completed", GetCount());
    RelayedBarSet::OnBackFillComplete(inner);
}

void StockOptionBarSet::OnBarError(IBarSet* inner, int code) {
    TraceError(code);
    RelayedBarSet::OnBarError(inner, code);
}

// --- Ticks ---

bool StockOptionTicSet::Serves(std::string_view symbol) { return IsDatedOption(symbol) && symbol.find('}') == symbol.npos; }

std::string StockOptionTicSet::Key(std::string_view symbol, const TicSubscriptionOptions& options) {
    return Format("%s,%i,%i,%i,%i,%i,%i,%i,%i,%i,%i", symbol, options.GetTicCount() > 0 ? -1 : options.GetStartTime(),
                  options.GetRealTime() ? -1 : options.GetEndTime(), options.GetTicCount(), options.GetHour(), options.GetMinute(),
                  options.GetRealTime(), options.GetFilter(), options.GetFormT(), options.GetTradesOnly(), options.GetQuotesOnly());
}

StockOptionTicSet::StockOptionTicSet(ManagerServices& manager, const char* symbol, const TicSubscriptionOptions& options)
    : ForwardingTicSet(manager, symbol, options) {
    TraceMessage("Created; Symbol = %s; This = 0x%.8x\n", symbol, TracedAddress(this));
}

StockOptionTicSet::~StockOptionTicSet() { TraceEnd(this); }

void StockOptionTicSet::AddListener(ITicListener* listener) {
    IAutoLock lock(this);
    if (!m_listeners.Add(listener)) return TraceMessage("TicListener = 0x%.8x already exist\n", TracedAddress(listener));
    TraceMessage("Add TicListener = 0x%.8x; Count = %i;\n", TracedAddress(listener), GetListenerCount());
    if (!IsComplete()) return;
    m_lateListeners.push_back(listener);
    m_nextPump.Start();
}

void StockOptionTicSet::RemoveListener(ITicListener* listener) {
    IAutoLock lock(this);
    if (!m_listeners.Remove(listener)) return TraceMessage("Unknown TicListener = 0x%.8x\n", TracedAddress(listener));
    TraceMessage("Remove TicListener = 0x%.8x; Count = %i\n", TracedAddress(listener), GetListenerCount());
    std::erase(m_lateListeners, listener);
}

bool StockOptionTicSet::Start() {
    TraceMessage("Converting from %s\n...", m_symbol);
    return m_converter.ConvertToShortName(m_symbol);
}

void StockOptionTicSet::Close() {
    m_converter.Cancel();
    m_nextPump.Stop();
    if (GetInner()) TraceMessage("Unsubscribed from tics for %s (0x%.8x)\n", GetInner()->GetSymbol(), TracedAddress(GetInner()));
    ForwardingTicSet::Close();
}

void StockOptionTicSet::OnNameConverted(const std::string& name) {
    TraceConversion(m_symbol, name);
    if (name.empty()) return Fail(kErrorNotConverted);
    const bool requested = SubscribeInner(name, RouteOf(Serves(name)));
    TraceMessage("%s: Symbol = %s; %s\n", requested ? "Requested" : "Request failed", name,
                 RangeText("Tics", m_options.GetTicCount(), m_options.GetStartTime(), m_options.GetEndTime()));
    if (!requested) Fail(kErrorNotConverted);
}

void StockOptionTicSet::OnTicBackFill(ITicSet* inner) {
    TraceFill("Partial", GetCount());
    ForwardingTicSet::OnTicBackFill(inner);
}

void StockOptionTicSet::OnTicBackFillComplete(ITicSet* inner) {
    TraceFill("Completed", GetCount());
    ForwardingTicSet::OnTicBackFillComplete(inner);
}

void StockOptionTicSet::OnTicError(ITicSet* inner, int code) {
    TraceError(code);
    ForwardingTicSet::OnTicError(inner, code);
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
