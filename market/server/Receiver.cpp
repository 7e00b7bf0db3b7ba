#include "market/server/Receiver.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/IniFile.h"

#include <cstdio>
#include <utility>

namespace {

constexpr DWORD kTurnTime = 20;
constexpr size_t kLongestCommand = 300, kMostUnsent = 1 << 20;
constexpr char kPorts[] = "ports.ini", kPort[] = "COM1";

// Without a list, the command is followed by a symbol.
constexpr struct {
    std::string_view command;
    RequestKind kind;
    const char* list;
} kCommands[] = {
    {"/^I", kSubscribe, nullptr},           {"/X", kUnsubscribe, nullptr},     {"/#H", kSubscribe, "ALL_HEADLINE"},
    {"/#HS", kUnsubscribe, "ALL_HEADLINE"}, {"/#G", kSubscribe, "ALL_GAINER"}, {"/#GS", kUnsubscribe, "ALL_GAINER"},
};

} // namespace

Receiver::Receiver(Market& market)
    : m_market(market), m_coder(market.coding),
      m_service(market, Now(), [this](std::vector<uint8_t> block) { m_coder.Add(std::move(block)); }) {}

Receiver::~Receiver() {
    if (!m_thread.IsRunning()) return;
    m_market.end.Set();
    m_thread.Join();
    // The next terminal that anybody opens may get this name.
    if (GetPrivateProfileString("ports", kPort, "", 0, kPorts) == m_line.Device()) DeletePrivateProfileKey("ports", kPort, kPorts);
}

std::string Receiver::Start() {
    if (!m_line.Open()) return "There is no pseudo-terminal for the receiver.";
    if (!WritePrivateProfileString("ports", kPort, m_line.Device(), kPorts)) return "Cannot write ports.ini";
    m_thread.Start([this] {
        Run();
        return 0;
    });
    return {};
}

void Receiver::Run() {
    std::string command, unsent;
    while (!m_market.end.Wait(kTurnTime)) {
        m_service.Advance(Now());
        for (const char c : m_line.Read()) {
            if (c == '\n') Obey(std::exchange(command, {}));
            if (c >= ' ' && command.size() < kLongestCommand) command += c;
        }
        // A broadcast waits for nobody, but it drops whole records only.
        const std::string bytes = m_coder.TakeBytes(Now());
        if (unsent.size() < kMostUnsent) unsent += bytes;
        unsent.erase(0, m_line.Write(unsent));
    }
}

void Receiver::Obey(std::string_view command) {
    std::printf("%.*s\n", int(command.size()), command.data());
    std::fflush(stdout);
    for (const auto& row : kCommands) {
        if (row.list && command == row.command) m_service.Answer(row.kind, row.list);
        if (!row.list && command.starts_with(row.command)) m_service.Answer(row.kind, std::string(command.substr(row.command.size())));
    }
}
