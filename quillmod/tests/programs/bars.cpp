// A host that follows bars and ticks, each series a little after the one before. It tells their events as they come, writes all
// of it down when somebody asks it to "tell", and ends when asked for the "end". bars <data server> <milliseconds between two starts>
// <symbol>:<interval>... Intervals: minutes, -1 days, -2 weeks, -3 months, 0 single ticks. "_" stands for a blank.
#include "platform/core/include/Bus.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/Quillmod.h"

#include <cstdio>
#include <memory>
#include <utility>

namespace {

struct Series {
    Series(Quillmod* manager, const std::string& name) : manager(manager), name(name) {}
    virtual ~Series() = default;
    virtual void TellAll() const = 0;
    void Tell(const std::string& text) const { std::printf("%s\t%s\n", name.c_str(), text.c_str()); }
    void TellUpdate() { // the first one: nobody may be reading just now, and a full pipe would stop us
        if (!std::exchange(updated, true)) Tell("update");
    }

    Quillmod* manager;
    std::string name;
    bool updated = false;
};

struct Bars : Series, IBarListener {
    Bars(Quillmod* manager, const std::string& name, const std::string& symbol, int interval) : Series(manager, name) {
        IBarSubscriptionOptions* const options = manager->CreateBarSubscriptionOptions();
        if (interval < 0) options->SetBarCount(50); // months of the sample market take their time
        set = manager->SubscribeBars(symbol.c_str(), IBar::EINTERVAL(interval), this, options);
        manager->DestroyBarSubscriptionOptions(options);
        if (!set) Tell("refused");
    }
    ~Bars() override {
        if (set) manager->UnsubscribeBars(set, this);
    }
    void OnBackFill(IBarSet* bars) override { Tell(Format("fill %d", bars->GetCount())); }
    void OnBackFillComplete(IBarSet*) override { Tell("complete"); }
    void OnCIDApplied(IBarSet*) override { Tell("corrected"); }
    void OnCIDPending(IBarSet*) override { Tell("pending"); }
    void OnBarError(IBarSet*, int code) override { Tell(Format("error %d", code)); }
    void OnBarUpdate(IBarSet*, IBar*) override { TellUpdate(); }

    void TellAll() const override {
        for (int i = 0; set && i < set->GetCount(); ++i) {
            const IBar& bar = *set->GetBar(i);
            Tell(Format("bar\t%d\t%.6f\t%.6f\t%.6f\t%.6f\t%u", bar.GetStartTime(), bar.GetOpen(), bar.GetHigh(), bar.GetLow(),
                        bar.GetLast(), bar.GetVolume()));
        }
    }

    IBarSet* set;
};

struct Ticks : Series, ITicListener {
    Ticks(Quillmod* manager, const std::string& name, const std::string& symbol) : Series(manager, name) {
        set = manager->SubscribeTics(symbol.c_str(), this, nullptr);
        if (!set) Tell("refused");
    }
    ~Ticks() override {
        if (set) manager->UnsubscribeTics(set, this);
    }
    void OnTicBackFill(ITicSet* ticks) override { Tell(Format("fill %d", ticks->GetCount())); }
    void OnTicBackFillComplete(ITicSet*) override { Tell("complete"); }
    void OnTicUpdate(ITicSet*, ITic*) override { TellUpdate(); }
    void OnTicError(ITicSet*, int code) override { Tell(Format("error %d", code)); }
    void TellAll() const override {
        for (int i = 0; set && i < set->GetCount(); ++i) {
            const ITic& tic = *set->GetTic(i);
            if (tic.IsTrade())
                Tell(Format("trade\t%d\t%.6f\t%d", tic.GetTime(), tic.GetPrice(), tic.GetTradeSize()));
            else
                Tell(Format("quote\t%d\t%.6f\t%.6f", tic.GetTime(), tic.GetBid(), tic.GetAsk()));
        }
    }

    ITicSet* set;
};

std::unique_ptr<Series> Follow(Quillmod* manager, const std::string& name) {
    const size_t colon = name.rfind(':');
    std::string symbol = name.substr(0, colon);
    std::ranges::replace(symbol, '_', ' ');
    const int interval = ParseInt(name.substr(colon + 1));
    if (interval) return std::make_unique<Bars>(manager, name, symbol, interval);
    return std::make_unique<Ticks>(manager, name, symbol);
}

} // namespace

int main(int argc, char** argv) {
    CCoreApplication application(argc, argv);
    std::setvbuf(stdout, nullptr, _IOLBF, 1 << 16); // a reader may wait for a line
    if (argc < 4 || !Quillmod::Init("bars", 666, "", 20050315, kStartNoDataManager | kStartNoSessions)) {
        std::puts("bars <data server> <milliseconds between two starts> <symbol>:<interval>...");
        return 1;
    }
    Quillmod* const manager = Quillmod::CreateInstance("");
    manager->SetIntSetting(kSettingFeedMask, kFeedQuotes | kFeedTicks | kFeedSecondTicks | kFeedHistory);
    manager->SetStringSetting(kTextQuoteServer, argv[1]);
    manager->Start("", "", 1, 0);

    std::string asked; // dealt with outside the request: who asks reads our output only then
    ServeRequests("bars", [&](const std::string& request) {
        asked = request;
        return "";
    });
    std::vector<std::unique_ptr<Series>> series;
    for (int i = 3; i < argc; ++i) {
        series.push_back(Follow(manager, argv[i]));
        PumpFor(DWORD(ParseInt(argv[2])), [] { return false; });
    }
    constexpr DWORD kPatience = 100000;
    while (PumpFor(kPatience, [&] { return !asked.empty(); }) && std::exchange(asked, "") != "end") {
        for (const auto& each : series) each->TellAll();
        std::puts("told");
    }
    series.clear();

    manager->Stop();
    Quillmod::DestroyInstance(manager);
    Quillmod::Shutdown();
}
