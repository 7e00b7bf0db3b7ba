#include "market/server/Recording.h"

#include "market/server/BlockCoder.h"
#include "market/server/DataService.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"

namespace {

std::string StreamOf(const Market& market, int64_t start, int seconds, const std::vector<std::string>& symbols) {
    BlockCoder coder(market.coding);
    DataService service(market, start, [&](std::vector<uint8_t> block) { coder.Add(std::move(block)); });
    for (const std::string& symbol : symbols) service.Answer(kSubscribe, symbol);
    std::string stream;
    for (int64_t time = start; time <= start + seconds; ++time) {
        service.Advance(time);
        stream += coder.TakeBytes(time);
    }
    return stream;
}

// A line for the root, one for the underlying and one for each option.
std::string OptionLines(const Market& market, const std::string& stock, int64_t now) {
    constexpr int kSharesInContract = 100;
    const std::vector<ChainRow> options = market.listings.Chain("O", stock, now);
    if (options.empty()) return "";
    std::string lines = Format("R|%s|%s\nU|%s|%s|1|1|%d\n", stock, stock, stock, stock, kSharesInContract);
    for (const ChainRow& option : options)
        lines += Format("O|%s|%s|%s|%c|%s|%d|%g|USD|0|%d|0|%02d\n", option.symbol, stock, stock, option.side, option.code, option.expiry,
                        option.strike, kSharesInContract, DateOfDay(DayOfNumber(option.expiry)).month);
    return lines;
}

} // namespace

std::string WriteRecording(const Market& market, const std::string& folder, int seconds, const std::vector<std::string>& symbols) {
    const int64_t now = Now();
    std::string options;
    for (const std::string& symbol : symbols) {
        const auto listing = market.listings.Find(symbol, now);
        if (!listing) return "There is no symbol " + symbol;
        if (listing->kind == Kind::Stock) options += OptionLines(market, symbol, now);
    }
    const bool written = CreateFolders(folder) && WriteWholeFile(PathJoin(folder, "feed.dat"), StreamOf(market, now, seconds, symbols))
                         && WriteWholeFile(PathJoin(folder, "optdb.odb"), options);
    return written ? "" : "Cannot write the recording in " + folder;
}
