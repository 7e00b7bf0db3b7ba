#include "quillmod/plugins/continuous/ForwardsSets.h"

#include "quillmod/base/Logging.h"

#include <algorithm>

// How many digits the second word begins with, when a "!" follows them; else 0. The quote of "#ES 1!" names no contract.
static size_t DigitsOfPosition(std::string_view symbol) {
    if (symbol.starts_with('#')) return 0;
    const size_t word = symbol.find_first_not_of(' ', symbol.find(' ', symbol.find_first_not_of(' ')));
    const size_t mark = symbol.find_first_not_of("0123456789", word);
    return mark != symbol.npos && symbol[mark] == '!' ? mark - word : 0;
}

// "ES #F" and "%ES;5e", for which the service chooses the contract.
static bool IsChosenByService(std::string_view symbol) {
    const size_t exchange = std::min(symbol.find('-'), symbol.size());
    return symbol.starts_with('%') || symbol.substr(0, exchange).ends_with(" #F");
}

bool ForwardsBarSet::Serves(std::string_view symbol, IBar::EINTERVAL) { return IsChosenByService(symbol) || DigitsOfPosition(symbol) > 0; }
bool ForwardsTicSet::Serves(std::string_view symbol) { return IsChosenByService(symbol) || DigitsOfPosition(symbol) == 1; }

ForwardsBarSet::ForwardsBarSet(ManagerServices& manager, const char* symbol, IBar::EINTERVAL interval,
                               const IBarSubscriptionOptions& options)
    : ForwardsSet(manager, symbol, interval, options) {
    TraceMessage("ForwardsBarSetPlugin::SubscribeBars %s - 0x%x\n", symbol, TracedAddress(this));
}

ForwardsBarSet::~ForwardsBarSet() { TraceMessage("Finishing ~ForwardsBarSet(%s)\n", m_symbol); }

ForwardsTicSet::ForwardsTicSet(ManagerServices& manager, const char* symbol, const TicSubscriptionOptions& options)
    : ForwardsSet(manager, symbol, options) {
    TraceMessage("ForwardsTicSetPlugin::SubscribeTic %s - 0x%x\n", symbol, TracedAddress(this));
}

ForwardsTicSet::~ForwardsTicSet() { TraceMessage("Finishing ~ForwardsTicSet(%s)\n", m_symbol); }

int ForwardsBarSetPlugin::UnsubscribeBars(IBarSet* set, IBarListener* listener) {
    if (m_sets.Find(set)) TraceMessage("ForwardsBarSetPlugin::UnsubscribeBars 0x%x\n", TracedAddress(set));
    return BarSetPluginOf::UnsubscribeBars(set, listener);
}

int ForwardsTicSetPlugin::UnsubscribeTics(ITicSet* set, ITicListener* listener) {
    if (m_sets.Find(set)) TraceMessage("ForwardsTicSetPlugin::UnsubscribeTic 0x%x\n", TracedAddress(set));
    return TicSetPluginOf::UnsubscribeTics(set, listener);
}
