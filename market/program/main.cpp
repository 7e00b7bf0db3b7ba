// The sample market as a program of its own. The data-access library starts it when none runs.
#include "market/server/MarketServer.h"
#include "platform/core/include/Text.h"

#include <csignal>
#include <cstdio>
#include <unistd.h>

static volatile std::sig_atomic_t s_ended = 0;

static const char kUsage[] = "market [--seed n] [--port n] [--code plain|runs|implode|blocks|mixed] [--with-parent]\n"
                             "Serves the sample market on this computer until nobody needs it any more.\n"
                             "  --port         the data server's, 2290; 0 takes a free one (run/market in the suite folder names it)\n"
                             "  --code         how the data server codes its records\n"
                             "  --with-parent  ends with the program that started it\n";

int main(int argc, char** argv) {
    static constexpr struct {
        std::string_view name;
        BlockCoding coding;
    } kCodings[] = {{"plain", BlockCoding::Plain},
                    {"runs", BlockCoding::Runs},
                    {"implode", BlockCoding::Imploded},
                    {"blocks", BlockCoding::Packed},
                    {"mixed", BlockCoding::Mixed}};

    uint64_t seed = 1;
    int port = 2290;
    BlockCoding coding = BlockCoding::Mixed;
    bool withParent = false, understood = true;
    for (int i = 1; i < argc && understood; ++i) {
        const std::string_view option = argv[i];
        const std::string_view value = i + 1 < argc ? argv[i + 1] : "";
        if (option == "--with-parent") {
            withParent = true;
            continue;
        }
        ++i;
        if (option == "--seed" && IsNumber(value)) {
            seed = uint64_t(ParseInt64(value));
        } else if (option == "--port" && IsNumber(value) && ParseInt(value) >= 0 && ParseInt(value) < 65536) {
            port = ParseInt(value);
        } else {
            understood = false;
            for (const auto& known : kCodings)
                if (option == "--code" && value == known.name) coding = known.coding, understood = true;
        }
    }
    if (!understood) {
        std::fputs(kUsage, stderr);
        return 2;
    }

    for (int ending : {SIGTERM, SIGINT, SIGHUP}) std::signal(ending, [](int) { s_ended = 1; });
    const pid_t parent = getppid();
    Market market(seed);
    market.coding = coding;
    MarketServer server(market);
    if (const std::string problem = server.Start(port); !problem.empty()) {
        std::fprintf(stderr, "%s\n", problem.c_str());
        return 1;
    }
    server.Run([&] { return s_ended || (withParent && getppid() != parent); });
    return 0;
}
