// The smallest host of the library: prints every update of some symbols. watch <data server> <seconds> <symbol>...
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/Quillmod.h"
#include "quillmod/include/Settings.h"

#include <cstdio>

namespace {

struct Printer : IQuoteListener {
    void OnQuoteUpdate(IQuote* quote) override {
        std::string line = quote->GetSymbol();
        for (const IQuote::EFIELD field :
             {IQuote::FIELD_LAST, IQuote::FIELD_BID, IQuote::FIELD_ASK, IQuote::FIELD_TOTAL_VOLUME, IQuote::FIELD_TRADE_TIME}) {
            char text[32];
            line += quote->GetString(field, text, sizeof text) ? std::string("\t") + text : "\t-";
        }
        std::puts(line.c_str());
    }
    void OnQuoteError(IQuote* quote, int code) override { std::printf("%s\terror %d\n", quote->GetSymbol(), code); }
};

} // namespace

int main(int argc, char** argv) {
    CCoreApplication application(argc, argv);
    if (argc < 4) {
        std::puts("watch <data server> <seconds> <symbol>...");
        return 2;
    }
    if (!Quillmod::Init("watch", 666, "", 20050315, kStartNoDataManager | kStartNoSessions)) {
        std::puts("The library doesn't start");
        return 1;
    }
    Quillmod* const manager = Quillmod::CreateInstance("");
    manager->SetIntSetting(kSettingFeedMask, kFeedQuotes);
    manager->SetIntSetting(kSettingOmitSeparator, 0);
    manager->SetStringSetting(kTextQuoteServer, argv[1]);
    manager->Start("", "", 1, 0);

    Printer printer;
    std::vector<IQuote*> quotes;
    for (int i = 3; i < argc; ++i) quotes.push_back(manager->SubscribeQuote(argv[i], &printer, 1));
    PumpFor(DWORD(ParseInt(argv[2])) * 1000, [] { return false; });
    for (IQuote* quote : quotes) manager->UnsubscribeQuote(quote, &printer);

    manager->Stop();
    Quillmod::DestroyInstance(manager);
    Quillmod::Shutdown();
}
