// A host that follows bar series, each a little after the one before, and writes them down at its end.
// bars <data server> <milliseconds from the last history on> <milliseconds between two starts> <symbol>:<minutes, or -1 days, -2 weeks, -3
// months>...
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/Quillmod.h"

#include <algorithm>
#include <cstdio>
#include <memory>

namespace {

struct Series : IBarListener {
    Series(Quillmod* manager, const std::string& text) : manager(manager), name(text) {
        const size_t colon = text.rfind(':');
        set = manager->SubscribeBars(text.substr(0, colon).c_str(), IBar::EINTERVAL(ParseInt(text.substr(colon + 1))), this, nullptr);
        if (!set) Tell("refused");
    }
    ~Series() {
        if (set) manager->UnsubscribeBars(set, this);
    }
    void OnBackFill(IBarSet* bars) override { Tell(Format("fill %d", bars->GetCount())); }
    void OnBackFillComplete(IBarSet*) override { Tell("complete"); }
    void OnCIDApplied(IBarSet*) override { Tell("corrected"); }
    void OnCIDPending(IBarSet*) override { Tell("pending"); }
    void OnBarError(IBarSet*, int code) override { Tell(Format("error %d", code)); }
    void OnBarUpdate(IBarSet*, IBar* bar) override { Tell(Row("update", *bar)); }

    void Tell(const std::string& text) const { std::printf("%s\t%s\n", name.c_str(), text.c_str()); }
    static std::string Row(const char* head, const IBar& bar) {
        return Format("%s\t%d\t%.6f\t%.6f\t%.6f\t%.6f\t%u", head, bar.GetStartTime(), bar.GetOpen(), bar.GetHigh(), bar.GetLow(),
                      bar.GetLast(), bar.GetVolume());
    }
    void TellBars() const {
        for (int i = 0; set && i < set->GetCount(); ++i) Tell(Row("bar", *set->GetBar(i)));
    }

    Quillmod* manager;
    std::string name;
    IBarSet* set;
};

} // namespace

int main(int argc, char** argv) {
    CCoreApplication application(argc, argv);
    std::setvbuf(stdout, nullptr, _IOLBF, 1 << 16); // a reader may wait for a line
    if (argc < 5 || !Quillmod::Init("bars", 666, "", 20050315, kStartNoDataManager | kStartNoSessions)) {
        std::puts("bars <data server> <milliseconds> <milliseconds between two starts> <symbol>:<interval>...");
        return 1;
    }
    Quillmod* const manager = Quillmod::CreateInstance("");
    manager->SetIntSetting(kSettingFeedMask, kFeedQuotes | kFeedTicks | kFeedSecondTicks | kFeedHistory);
    manager->SetStringSetting(kTextQuoteServer, argv[1]);
    manager->Start("", "", 1, 0);

    std::vector<std::unique_ptr<Series>> series;
    for (int i = 4; i < argc; ++i) {
        series.push_back(std::make_unique<Series>(manager, argv[i]));
        PumpFor(DWORD(ParseInt(argv[3])), [] { return false; });
    }
    constexpr DWORD kPatience = 60000;
    PumpFor(kPatience, [&] {
        return std::all_of(series.begin(), series.end(), [](const auto& each) { return !each->set || each->set->IsComplete(); });
    });
    PumpFor(DWORD(ParseInt(argv[2])), [] { return false; });
    for (const auto& each : series) each->TellBars();
    series.clear();

    manager->Stop();
    Quillmod::DestroyInstance(manager);
    Quillmod::Shutdown();
}
