#include "quillmod/plugins/options/StockOptionQuote.h"

#include "quillmod/base/Logging.h"
#include "quillmod/plugins/options/OptionNames.h"

#include <algorithm>
#include <utility>

StockOptionQuote::StockOptionQuote(ManagerServices& manager, const char* symbol) : ForwardingQuote(manager, symbol) {
    m_flags = 1;
    m_snapshot = true; // until somebody subscribes
    TraceMessage("Created; Symbol = %s; This = 0x%.8x\n", symbol, TracedAddress(this));
}

StockOptionQuote::~StockOptionQuote() { TraceMessage("Destroyed; This = 0x%.8x\n", TracedAddress(this)); }

void StockOptionQuote::AddListener(IQuoteListener* listener, int deliverNow, bool snapshot) {
    IAutoLock lock(this);
    const bool isNew = m_listeners.Add(listener);
    const bool hadSnapshot = std::erase_if(m_snapshots, [&](const Snapshot& each) { return each.listener == listener; });
    if (snapshot && (isNew || hadSnapshot)) m_snapshots.push_back({listener});
    TraceMessage("Add %s Listener = 0x%.8x; Count = %u\n", snapshot ? "AutoDeleted" : "", TracedAddress(listener), GetListenerCount());

    const bool wasSnapped = std::exchange(m_snapshot, m_snapshot && snapshot);
    if (!m_error && wasSnapped && GetInner()) { // its values are as old as the last snapshot
        RequestQuote();
    } else if (m_error || (deliverNow && GetBool(FIELD_FULL_SET))) {
        m_lateListeners.push_back(listener);
        m_nextPump.Start();
    }
}

void StockOptionQuote::RemoveListener(IQuoteListener* listener) {
    IAutoLock lock(this);
    if (!m_listeners.Remove(listener)) return;
    std::erase(m_lateListeners, listener);
    std::erase_if(m_snapshots, [&](const Snapshot& each) { return each.listener == listener; });
    TraceMessage("Remove Listener = 0x%.8x; Count = %u\n", TracedAddress(listener), GetListenerCount());
}

bool StockOptionQuote::Start() {
    TraceMessage("Converting from %s\n...", m_symbol);
    if (IsParsedOption(m_symbol)) return m_converter.ConvertLongName(m_symbol);
    m_converted = LookupOriginalName(m_symbol).value_or(m_symbol);
    if (m_converted != m_symbol) TraceMessage("Replace %s on %s\n", m_symbol, m_converted);
    RequestQuote();
    return GetInner();
}

void StockOptionQuote::Close() {
    m_converter.Cancel();
    m_nextPump.Stop();
    if (GetInner())
        TraceMessage("Unsubscribe from Symbol = %s(0x%.8x); This = 0x%.8x\n", m_converted, TracedAddress(GetInner()), TracedAddress(this));
    ForwardingQuote::Close();
}

void StockOptionQuote::OnNameConverted(const std::string& name) {
    IAutoLock lock(this);
    if (name.empty()) return OnQuoteError(this, kErrorNotConverted);
    m_converted = name;
    TraceMessage("Convertion completed: %s -> %s\n", m_symbol, name);
    RequestQuote();
    if (!GetInner()) OnQuoteError(this, kErrorNoData);
}

void StockOptionQuote::RequestQuote() {
    TraceMessage("Request %s for Symbol = %s\n", m_snapshot ? "snapshot" : "updates", m_converted);
    ReleaseInner();
    SubscribeInner(m_converted, RouteOf(Serves(m_converted)));
}

bool StockOptionQuote::TakesEvent(IQuoteListener* listener) {
    const auto snapshot = std::ranges::find(m_snapshots, listener, &Snapshot::listener);
    return !IsClosed() && (snapshot == m_snapshots.end() || !std::exchange(snapshot->told, true));
}

template <class Call> void StockOptionQuote::Tell(Call call) {
    IAutoLock lock(this);
    m_listeners.ForEach([&](IQuoteListener* listener) {
        if (TakesEvent(listener)) call(*listener);
    });
}

// After a split the short name is another option's.
bool StockOptionQuote::HasLostItsName() {
    double strike = 0;
    if (!IsParsedOption(m_symbol) || !GetDouble(FIELD_STRIKE, strike)) return false;
    if (const double before = std::exchange(m_strike, strike); !before || before == strike) return false;
    m_strike = 0;
    m_description.clear();
    ReleaseInner();
    return m_converter.ConvertLongName(m_symbol);
}

void StockOptionQuote::OnInnerUpdate() {
    m_error = 0;
    if (HasLostItsName()) return;
    m_lateListeners.clear();
    Tell([this](IQuoteListener& listener) { listener.OnQuoteUpdate(this); });
}

void StockOptionQuote::OnQuoteError(IQuote*, int code) {
    IAutoLock lock(this);
    TraceMessage("Description = %d\n", code);
    m_error = code;
    m_lateListeners.clear();
    Tell([&](IQuoteListener& listener) { listener.OnQuoteError(this, code); });
}

void StockOptionQuote::OnQuoteCID(IQuote*, CID::IEvent* event) {
    Tell([&](IQuoteListener& listener) { listener.OnQuoteCID(this, event); });
}

void StockOptionQuote::TellLateListeners() {
    IAutoLock lock(this);
    if (!m_error && !GetBool(FIELD_FULL_SET)) return; // it has just lost its name, and the next update tells all
    for (IQuoteListener* listener : std::exchange(m_lateListeners, {})) {
        if (!HasListener(listener) || !TakesEvent(listener)) continue;
        if (m_error)
            listener->OnQuoteError(this, m_error);
        else
            listener->OnQuoteUpdate(this);
    }
}

int StockOptionQuote::GetString(EFIELD field, char* buffer, int size) const {
    const bool description = field == FIELD_DESCRIPTION || field == FIELD_SPEC_DESCRIPTION;
    if (!GetInner() || (!description && field != FIELD_INFO_TEXT)) return ForwardingQuote::GetString(field, buffer, size);
    IAutoLock lock(this);
    if (description && m_description.empty()) m_description = MakeDescription();
    const std::string& text = description ? m_description : m_converted;
    if (!buffer || int(text.size()) >= size) return 0;
    buffer[text.copy(buffer, text.size())] = 0;
    return 1;
}

std::string StockOptionQuote::MakeDescription() const {
    const std::string root = TextOf(*GetInner(), FIELD_UNDERLYING);
    int32_t date = 0;
    double strike = 0;
    char side = 0;
    if (root.empty() || !GetLong(FIELD_EXPIRATION_DATE, date) || !GetDouble(FIELD_STRIKE, strike) || !GetChar(IQuote::FIELD_SIDE, side))
        return "";
    return Format("%s %d%s%.2d %g %s", root, date % 100, MonthName(date / 100 % 100), date / 10000 - 2000, strike,
                  side == 'C' ? "Call" : "Put");
}
