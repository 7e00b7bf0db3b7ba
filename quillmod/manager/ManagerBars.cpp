// Bar and tick subscriptions with their options, and the bar sets that are shared and kept for the next subscription.
#include "platform/core/include/Machine.h"
#include "platform/core/include/Text.h"
#include "quillmod/bars/BarSubscription.h"
#include "quillmod/bars/EditableBarSet.h"
#include "quillmod/base/SubscriptionOptions.h"
#include "quillmod/manager/InternalManager.h"

#include <algorithm>

// Equal keys mean that one set serves both. Where the set goes on in real time, its end is now.
static std::string BarSetKey(const char* symbol, IBar::EINTERVAL interval, const IBarSubscriptionOptions& options) {
    return Format("%s,%d,%d,%d,%d,%d,%d,%d,%d,%d,%d,%d,%d,%d,%d", symbol, interval, options.GetMultiplier(), options.GetStartTime(),
                  options.GetRealTime() ? 0 : options.GetEndTime(), options.GetBarCount(), options.GetSessionStartHour(),
                  options.GetSessionStartMinute(), options.GetSessionEndHour(), options.GetSessionEndMinute(), options.GetSessionFilter(),
                  options.GetMidnightSwitch(), options.GetOptionSwitch(), options.GetSplitAdjust(), options.GetUseSettlement());
}

static int FeedOfBars(const char* symbol, IBar::EINTERVAL interval) {
    if (IBarSet::IsDWM(interval)) return kFeedHistory;
    return IsSymbolValid(symbol) ? kFeedSecondTicks : kFeedTicks;
}

IBarSubscriptionOptions* CInternalManager::CreateBarSubscriptionOptions() { return new BarSubscriptionOptions; }
void CInternalManager::DestroyBarSubscriptionOptions(IBarSubscriptionOptions* options) { delete options; }
ITicSubscriptionOptions* CInternalManager::CreateTicSubscriptionOptions() { return new TicSubscriptionOptions; }
void CInternalManager::DestroyTicSubscriptionOptions(ITicSubscriptionOptions* options) { delete options; }

ITicSet* CInternalManager::SubscribeTics(const char* symbol, int32_t startTime, int32_t endTime, int realTime, int filter, int formT,
                                         ITicListener* listener) {
    TicSubscriptionOptions options;
    options.SetStartTime(startTime).SetEndTime(endTime).SetRealTime(realTime).SetFilter(filter).SetFormT(formT);
    return SubscribeTics(symbol, listener, &options);
}

IBarSet* CInternalManager::SubscribeBars(const char* symbol, IBar::EINTERVAL interval, int32_t endTime, int barCount, int realTime,
                                         int startHour, int startMinute, int endHour, int endMinute, int sessionFilter,
                                         IBarListener* listener) {
    BarSubscriptionOptions options;
    options.SetEndTime(endTime).SetBarCount(barCount).SetRealTime(realTime).SetSessionStart(startHour, startMinute);
    options.SetSessionEnd(endHour, endMinute).SetSessionFilter(sessionFilter);
    return SubscribeBars(symbol, interval, listener, &options);
}

IBarSet* CInternalManager::SubscribeBars(const char* symbol, IBar::EINTERVAL interval, IBarListener* listener,
                                         IBarSubscriptionOptions* given) {
    IAutoLock lock(this);
    if (!symbol) symbol = ""; // which its listener hears to be unknown
    IBarSetPlugin* const plugin = FindBarSetPlugin(symbol, interval);
    if (!plugin && !GetFeed(FeedOfBars(symbol, interval))) return nullptr;
    BarSubscriptionOptions defaults;
    IBarSubscriptionOptions& options = given ? *given : defaults;
    if (!GetIntSettingOrZero(kSettingShareBarSets)) return MakeBarSet(symbol, interval, listener, options, plugin);

    SharedBarSet shared{BarSetKey(symbol, interval, options)};
    const auto hasKey = [&](const SharedBarSet& entry) { return entry.key == shared.key; };
    if (const auto found = m_activeByKey.find(shared.key); found != m_activeByKey.end()) {
        SharedBarSet& active = m_activeBarSets.at(found->second);
        ++active.uses;
        active.lastUse = GetServerTime();
        active.set->AddListener(listener);
        return active.set;
    }
    if (const auto cached = std::find_if(m_barSetCache.begin(), m_barSetCache.end(), hasKey); cached != m_barSetCache.end()) {
        shared = *cached;
        m_barSetCache.erase(cached);
        shared.set->AddListener(listener);
    } else {
        shared.set = MakeBarSet(symbol, interval, listener, options, plugin);
        shared.plugin = plugin;
        if (!shared.set) return nullptr;
    }
    shared.uses = 1;
    shared.lastUse = GetServerTime();
    m_activeBarSets[shared.set] = shared;
    m_activeByKey[shared.key] = shared.set;
    return shared.set;
}

IBarSet* CInternalManager::SubscribeFeedBars(const char* symbol, IBar::EINTERVAL interval, IBarListener* listener,
                                             const IBarSubscriptionOptions& options) {
    if (!GetFeed(FeedOfBars(symbol, interval))) return nullptr;
    return new CBarSubscription(*this, m_barService.get(), symbol, interval, options, listener);
}

IBarSet* CInternalManager::MakeBarSet(const char* symbol, IBar::EINTERVAL interval, IBarListener* listener,
                                      IBarSubscriptionOptions& options, IBarSetPlugin* plugin) {
    const auto make = [&](IBarListener* first) -> IBarSet* {
        return plugin ? plugin->SubscribeBars(symbol, interval, first, &options) : SubscribeFeedBars(symbol, interval, first, options);
    };
    if (!GetIntSettingOrZero(kSettingEditableBars) || (plugin && IBarSet::IsTick(interval))) return make(listener);
    auto wrapper = std::make_unique<EditableBarSet>(*this, listener, m_barEditContainer);
    IBarSet* const inner = make(wrapper.get());
    if (!inner) return nullptr;
    wrapper->SetInnerSet(inner);
    return wrapper.release();
}

void CInternalManager::SetBarEditContainer(IBarEditContainer* container) { m_barEditContainer = container; }

void CInternalManager::UnsubscribeBars(IBarSet* set, IBarListener* listener) {
    IAutoLock lock(this);
    const auto active = m_activeBarSets.find(set);
    if (active == m_activeBarSets.end()) { // it was never shared
        if (!set || !listener) return;
        if (auto* const wrapper = dynamic_cast<EditableBarSet*>(set)) {
            wrapper->RemoveListener(listener);
            if (wrapper->GetListenerCount()) return;
        }
        return ReleaseBarSet(set, nullptr, listener);
    }
    set->RemoveListener(listener);
    active->second.lastUse = GetServerTime();
    if (--active->second.uses > 0) return;
    const SharedBarSet released = active->second;
    m_activeByKey.erase(released.key);
    m_activeBarSets.erase(active);
    int32_t kept;
    if (released.key.empty() || !GetIntSetting(kSettingBarSetCache, &kept)) return ReleaseBarSet(set, released.plugin, listener);
    m_barSetCache.push_back(released);
    const int32_t seconds = GetIntSettingOrZero(kSettingBarSetSeconds);
    if (!m_timerHeap) return;
    if (seconds > 0) m_timerHeap->AddTimer(seconds + 1, this, 0);
    if (kept || seconds <= 0) m_timerHeap->AddTimer(0, this, 0);
}

// Without a known plug-in each of them is asked whether the set is its own. What was wrapped goes back unwrapped.
void CInternalManager::ReleaseBarSet(IBarSet* set, IBarSetPlugin* plugin, IBarListener* listener) {
    if (auto* const wrapper = dynamic_cast<EditableBarSet*>(set)) {
        set = wrapper->Detach();
        if (listener) listener = wrapper;
        EndBarSet(wrapper);
    }
    if (plugin) {
        plugin->UnsubscribeBars(set, listener);
        return;
    }
    if (!GiveBackToPlugin(set, listener)) EndBarSet(set);
}

namespace {

// Minutes of years are hundreds of megabytes. To free them and to give their memory back would take too long for one turn of the loop.
class DeleteInParts : public DeferredCall {
public:
    DeleteInParts(ManagerServices& manager, std::unique_ptr<IBarSet> set) : m_manager(manager), m_set(std::move(set)) {}
    void Run() override {
        constexpr int kPart = 100'000;
        const int count = m_set->GetCount();
        if (count > kPart) m_set->ShrinkToCount(uint32_t(count - kPart), 0);
        if (m_set->GetCount() < count) // some kinds can't shrink
            m_manager.AddDeferredCall(std::make_unique<DeleteInParts>(m_manager, std::move(m_set)));
        m_set.reset();
        ReturnFreeMemory();
    }

private:
    ManagerServices& m_manager;
    std::unique_ptr<IBarSet> m_set;
};

} // namespace

// Not deleted at once: a listener may give its set back inside the set's own call.
void CInternalManager::EndBarSet(IBarSet* set) {
    constexpr int kManyBars = 100'000; // minutes of a year
    const bool isLong = set && set->GetCount() >= kManyBars;
    if (auto* const live = dynamic_cast<ILiveSet*>(set)) live->Close();
    std::unique_ptr<IBarSet> ended(set);
    if (isLong)
        AddDeferredCall(std::make_unique<DeleteInParts>(*this, std::move(ended)));
    else
        AddDeferredCall(std::make_unique<DeleteDeferredCall<IBarSet>>(std::move(ended)));
}

void CInternalManager::ReleaseCachedBarSet() {
    const SharedBarSet oldest = m_barSetCache.front();
    m_barSetCache.pop_front();
    ReleaseBarSet(oldest.set, oldest.plugin);
}

void CInternalManager::FlushBarSetCache() {
    IAutoLock lock(this);
    while (!m_barSetCache.empty()) ReleaseCachedBarSet();
}

void CInternalManager::FlushBarSetCacheByTime() {
    const int64_t now = GetServerTime(), seconds = GetIntSettingOrZero(kSettingBarSetSeconds);
    // They lie in the order in which they were released.
    while (!m_barSetCache.empty() && m_barSetCache.front().lastUse + seconds < now) ReleaseCachedBarSet();
}

void CInternalManager::FlushBarSetCacheByCount() {
    int32_t kept;
    if (!GetIntSetting(kSettingBarSetCache, &kept)) return;
    while (int64_t(m_barSetCache.size()) > std::max<int64_t>(kept, -1) + 1) ReleaseCachedBarSet();
}

void CInternalManager::UnshareBarSets() {
    m_activeByKey.clear();
    for (auto& [set, entry] : m_activeBarSets) entry.key.clear();
}
