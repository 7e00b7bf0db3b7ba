// What docs/plugins.md prints, in the host of docs/hosts.md.
#include "platform/core/include/MsgWnd.h"
#include "quillmod/include/Quillmod.h"
#include "quillmod/include/TickPlayback.h"

#include <cstdio>
#include <set>

struct Printer : IQuoteListener, IBarListener {
    void OnQuoteUpdate(IQuote* quote) override { Tell(quote->GetSymbol()); }
    void OnQuoteError(IQuote* quote, int code) override { std::printf("%s: error %d\n", quote->GetSymbol(), code); }
    void OnBackFill(IBarSet*) override {}
    void OnBackFillComplete(IBarSet* bars) override { Tell(bars->GetSymbol()); }
    void OnCIDApplied(IBarSet*) override {}
    void OnCIDPending(IBarSet*) override {}
    void OnBarError(IBarSet* bars, int code) override { std::printf("%s: error %d\n", bars->GetSymbol(), code); }
    void OnBarUpdate(IBarSet*, IBar*) override {}
    void Tell(const char* symbol) {
        if (heard.insert(symbol).second) std::puts(symbol);
    }
    std::set<std::string> heard;
};

int main(int argc, char** argv) {
    CCoreApplication application(argc, argv);
    if (!Quillmod::Init("plugins", 666, "", 20050315, 0)) return 1;
    Quillmod* const manager = Quillmod::CreateInstance("");
    Printer listener;
    {
#include "plugins1.inc"
#include "plugins2.inc"
        PumpFor(30000, [&] { return listener.heard.size() == 3; });
        manager->UnsubscribeQuote(quote, &listener);
        manager->UnsubscribeBars(future, &listener);
        manager->UnsubscribeBars(byTicks, &listener);
    }
    manager->Stop();
    Quillmod::DestroyInstance(manager);
    Quillmod::Shutdown();
}
