// The sample market as a program of its own. The data-access library starts it when none runs.
#include "market/server/MarketServer.h"
#include "market/server/Receiver.h"
#include "market/server/Recording.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Text.h"

#include <csignal>
#include <cstdio>
#include <unistd.h>

static volatile std::sig_atomic_t s_ended = 0;

static const char kUsage[] =
    "market [--seed n] [--port n] [--any-port] [--code plain|runs|implode|blocks|mixed] [--broadcast] [--receiver] [--with-parent]\n"
    "market [--seed n] [--code ...] --record <folder> <seconds> <symbols>\n"
    "Serves the sample market on this computer until nobody needs it any more.\n"
    "  --port         the data server's, 2290; 0 takes a free one (run/market in the suite folder names it)\n"
    "  --any-port     takes a free one also when that one is taken\n"
    "  --code         how the data server codes its records\n"
    "  --broadcast    offers to send updates by UDP\n"
    "  --receiver     is also a broadcast receiver on COM1, prints the commands that it gets, and runs until it is ended\n"
    "  --with-parent  ends with the program that started it\n"
    "  --record       only writes feed.dat, the symbols' records from now on, and optdb.odb, their options\n";

namespace {

struct Options {
    uint64_t seed = 1;
    int port = 2290;
    BlockCoding coding = BlockCoding::Mixed;
    bool broadcast = false, receiver = false, withParent = false, anyPort = false;
    std::string folder; // of a recording
    int seconds = 0;
    std::vector<std::string> symbols;
};

constexpr std::pair<std::string_view, bool Options::*> kSwitches[] = {{"--broadcast", &Options::broadcast},
                                                                      {"--receiver", &Options::receiver},
                                                                      {"--with-parent", &Options::withParent},
                                                                      {"--any-port", &Options::anyPort}};
constexpr std::pair<std::string_view, BlockCoding> kCodings[] = {{"plain", BlockCoding::Plain},
                                                                 {"runs", BlockCoding::Runs},
                                                                 {"implode", BlockCoding::Imploded},
                                                                 {"blocks", BlockCoding::Packed},
                                                                 {"mixed", BlockCoding::Mixed}};
constexpr int kLongestRecording = kSecondsPerDay;

bool IsNumberUpTo(std::string_view text, int most) { return IsNumber(text) && ParseInt64(text) >= 0 && ParseInt64(text) <= most; }

// The number of words that it has used; 0 when they make no sense.
size_t TakeOption(std::span<const std::string> words, Options& options) {
    for (const auto& [name, member] : kSwitches)
        if (words[0] == name) {
            options.*member = true;
            return 1;
        }
    if (words.size() < 2) return 0;
    if (words[0] == "--seed" && IsNumber(words[1])) {
        options.seed = uint64_t(ParseInt64(words[1]));
        return 2;
    }
    if (words[0] == "--port" && IsNumberUpTo(words[1], UINT16_MAX)) {
        options.port = ParseInt(words[1]);
        return 2;
    }
    for (const auto& [name, coding] : kCodings)
        if (words[0] == "--code" && words[1] == name) {
            options.coding = coding;
            return 2;
        }
    if (words[0] != "--record" || words.size() < 4 || !IsNumberUpTo(words[2], kLongestRecording)) return 0;
    options.folder = words[1];
    options.seconds = ParseInt(words[2]);
    options.symbols.assign(words.begin() + 3, words.end());
    return words.size();
}

// Answers what is wrong.
std::string Serve(Market& market, const Options& options) {
    for (int ending : {SIGTERM, SIGINT, SIGHUP}) std::signal(ending, [](int) { s_ended = 1; });
    const pid_t parent = getppid();
    Receiver receiver(market);
    MarketServer server(market);
    std::string problem = options.receiver ? receiver.Start() : "";
    if (problem.empty()) problem = server.Start(options.port, options.anyPort);
    if (problem.empty()) server.Run([&] { return s_ended || (options.withParent && getppid() != parent); });
    return problem;
}

} // namespace

int main(int argc, char** argv) {
    std::vector<std::string> words;
    for (int i = 1; i < argc; ++i) words.push_back(FromUtf8(argv[i]));
    Options options;
    for (std::span<const std::string> left = words; !left.empty();) {
        const size_t used = TakeOption(left, options);
        if (!used) {
            std::fputs(kUsage, stderr);
            return 2;
        }
        left = left.subspan(used);
    }

    Market market(options.seed);
    market.coding = options.coding;
    market.broadcast = options.broadcast;
    market.lasting = options.receiver || options.withParent;
    const std::string problem =
        options.symbols.empty() ? Serve(market, options) : WriteRecording(market, options.folder, options.seconds, options.symbols);
    if (!problem.empty()) std::fprintf(stderr, "%s\n", ToUtf8(problem).c_str());
    return problem.empty() ? 0 : 1;
}
