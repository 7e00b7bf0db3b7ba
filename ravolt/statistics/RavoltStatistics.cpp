#include "ravolt/statistics/RavoltStatistics.h"

#include "ECommon/Globals.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "externals/statlib/Settings.h"
#include "externals/statlib/session/StatisticManager.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Process.h"
#include "quillmod/include/Quillmod.h"
#include "quillmod/include/Settings.h"
#include "ravolt/statistics/FeedTraffic.h"
#include "ravolt/statistics/PerformanceCounter.h"

namespace RavoltStatistics {
namespace {

using statlib::CounterMap;
using statlib::PropertyMap;
using statlib::SharedCounterSet;

constexpr int64_t kRevision = 9; // of the names in a packet

constexpr struct {
    FeedKind kind;
    const char* name;
} kFeeds[] = {{kFeedQuotes, "Realtime"},
              {kFeedTicks, "Domestic"},
              {kFeedSecondTicks, "International"},
              {kFeedHistory, "History"},
              {kFeedDepth, "Level2"}};

// What was never used is left out.
void Report(CounterMap& counters, const std::string& name, int64_t value) {
    const std::string lower = Lower(name);
    if (value != 0 || !(lower.starts_with("window.") || lower.starts_with("feature."))) counters[name] = value;
}

class StatLibCallback : public statlib::UpdateStatisticCallback {
public:
    static StatLibCallback& Instance() {
        static StatLibCallback& callback = *new StatLibCallback; // an abandoned worker may still call it
        return callback;
    }

    void UpdateStatistic(CounterMap& counters, PropertyMap& properties) override {
        counters["Revision"] = kRevision;
        const SharedCounterSet& set = SharedCounterSet::Instance();
        for (int32_t id = 0; const auto name = set.GetCounterName(id); ++id) Report(counters, *name, set.GetCounterValue(id));
        ReportFeeds(counters, properties);
        constexpr int kLongestAccount = 1023;
        properties["Required.zentrikAccount"] = GetPrivateProfileString("daskel", "InternetUserName", "", kLongestAccount, "daskel.ini");
        for (const char* absentLibrary : {"Env.msi_dll", "Env.mscoree_dll"}) counters[absentLibrary] = 0; // the server expects both
        int64_t hangs = 0;
        if (FrostelClient::Instance().GetParameterValue("hangsCount", &hangs) && hangs != 0) counters["Frostel.hangsCount"] = hangs;
    }

    // The data manager and its feeds come and go on the GUI thread, so only that one looks at them. A handle is safe on any thread.
    void NoteFeedHandles() {
        Quillmod* const manager = pGlobals ? pGlobals->m_pQuillmod : nullptr;
        for (size_t i = 0; i < std::size(kFeeds); ++i) m_handles[i] = manager ? manager->GetFeedHandle(kFeeds[i].kind) : tolbrin::Handle();
        m_handlesNoted.Set();
    }

private:
    void ReportFeeds(CounterMap& counters, PropertyMap& properties) {
        constexpr DWORD kGuiPatience = 1000; // a GUI thread that hangs has changed no feed either
        if (!m_handlesNoted.Wait(0)) {
            PostFunction([this] { NoteFeedHandles(); });
            m_handlesNoted.Wait(kGuiPatience);
        }
        for (size_t i = 0; i < std::size(kFeeds); ++i) {
            std::array<uint8_t, FeedTraffic::kBlockSize> block{};
            const tolbrin::Handle handle = m_handles[i];
            if (!handle || tolbrin::GetStatistics(handle, block.data()) != tolbrin::kOk) continue;
            m_traffic[i].Add(block);
            m_traffic[i].Report(kFeeds[i].name, counters, properties);
        }
    }

    std::atomic<tolbrin::Handle> m_handles[std::size(kFeeds)] = {};
    CEvent m_handlesNoted;
    FeedTraffic m_traffic[std::size(kFeeds)];
};

} // namespace

void Start() {
    const statlib::IniFileSection settings = {.iniFile = "ravolt.ini", .section = "statlib"};
    const auto delay = [&](const char* key) {
        const std::string text = settings.Read(key);
        return IsNumber(text) ? ParseInt(text) : -1;
    };
    statlib::StatisticManager::Instance().Start(StatLibCallback::Instance(), settings.Read("hostname"), delay("min_delay"),
                                                delay("max_delay"));
    PerformanceCounter::DeclareAll();
    SharedCounterSet::Instance().Start(ListModules().front().name, CurrentProcessId());
}

void Stop() {
    StatLibCallback::Instance().NoteFeedHandles(); // for the last save, which this thread only waits for
    statlib::StatisticManager::Instance().Close();
    SharedCounterSet::Instance().Stop();
}

} // namespace RavoltStatistics
