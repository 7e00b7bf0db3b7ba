#include "quillmod/plugins/BuiltInPlugins.h"

#include "quillmod/plugins/continuous/CompressionBarSet.h"
#include "quillmod/plugins/continuous/ContinuousBarSet.h"
#include "quillmod/plugins/continuous/ContinuousQuote.h"
#include "quillmod/plugins/continuous/ContinuousTicSet.h"
#include "quillmod/plugins/continuous/ForwardsSets.h"
#include "quillmod/plugins/continuous/HashQuote.h"
#include "quillmod/plugins/continuous/ServerCCQuote.h"
#include "quillmod/plugins/options/StockOptionQuote.h"
#include "quillmod/plugins/options/StockOptionSets.h"
#include "quillmod/plugins/ticks/SessionTicSet.h"
#include "quillmod/plugins/ticks/TickBasedBarset.h"

namespace {

constexpr int kAlways = -1; // in place of a setting

// The source is a base, so that it is made before the compression and outlives it.
struct ContinuousSource {
    CCCBarSetPlugin source;
};
struct ContinuousBarsPlugin : private ContinuousSource, CCompressionBarSetPlugin {
    ContinuousBarsPlugin(ManagerServices& manager, ContinuousContracts& contracts)
        : ContinuousSource{CCCBarSetPlugin(manager, contracts)}, CCompressionBarSetPlugin(manager, &source, kCompressDays) {}
};

} // namespace

template <class Plugin> BuiltInPlugins::Entry BuiltInPlugins::Make(BuiltInPlugins& plugins) {
    std::shared_ptr<Plugin> plugin;
    if constexpr (std::is_constructible_v<Plugin, ManagerServices&>)
        plugin = std::make_shared<Plugin>(plugins.m_manager);
    else
        plugin = std::make_shared<Plugin>(plugins.m_manager, *plugins.m_contracts);
    Plugin* const made = plugin.get();
    return {plugin, {dynamic_cast<IQuotePlugin*>(made), dynamic_cast<IBarSetPlugin*>(made), dynamic_cast<ITicSetPlugin*>(made)}};
}

struct BuiltInPlugins::Row {
    int setting;
    Entry (*make)(BuiltInPlugins&); // the plug-in's interface decides its list
};

// Where two serve the same symbol, the earlier one wins.
const BuiltInPlugins::Row BuiltInPlugins::kRows[] = {
    {kSettingContinuousContracts, Make<CCCQuotePlugin>},
    {kSettingContinuousContracts, Make<ContinuousBarsPlugin>},
    {kSettingContinuousContracts, Make<CCTicSetPlugin>},
    {kSettingServerContinuousContracts, Make<CServerCCQuotePlugin>},
    {kSettingHashQuotes, Make<CHashQuotePlugin>},
    {kSettingForwards, Make<ForwardsBarSetPlugin>},
    {kSettingForwards, Make<ForwardsTicSetPlugin>},
    {kAlways, Make<SessionTicSetPlugin>},
    {kAlways, Make<TickBasedBarsetPlugin>},
    {kAlways, Make<StockOptionQuotePlugin>},
    {kAlways, Make<StockOptionBarSetPlugin>},
    {kAlways, Make<StockOptionTicSetPlugin>},
};

BuiltInPlugins::BuiltInPlugins(ManagerServices& manager)
    : m_manager(manager), m_contracts(std::make_unique<ContinuousContracts>()), m_entries(std::size(kRows)) {}

BuiltInPlugins::~BuiltInPlugins() { RemovePlugins(); }

void BuiltInPlugins::AddToLists() {
    m_ensured = true;
    for (size_t i = 0; i < std::size(kRows); ++i) {
        if (kRows[i].setting != kAlways && !m_manager.GetIntSettingOrZero(kRows[i].setting)) continue;
        if (!m_entries[i].owner) m_entries[i] = kRows[i].make(*this);
        m_entries[i].listed = true;
        const auto [quotes, bars, ticks] = m_entries[i].faces;
        if (quotes) m_manager.AddQuotePlugin(quotes);
        if (bars) m_manager.AddBarSetPlugin(bars);
        if (ticks) m_manager.AddTicSetPlugin(ticks);
    }
}

void BuiltInPlugins::RemovePlugins() {
    m_ensured = false;
    for (Entry& entry : m_entries) {
        if (!std::exchange(entry.listed, false)) continue;
        const auto [quotes, bars, ticks] = entry.faces;
        m_manager.RemoveQuotePlugin(quotes);
        m_manager.RemoveBarSetPlugin(bars);
        m_manager.RemoveTicSetPlugin(ticks);
    }
}
