#include "outside/marketline/Dialer.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace marketline {
namespace {

constexpr DWORD kConnectTime = 10000, kMarketStartTime = 8000;

CCriticalSection s_proxyLock;
Proxy s_proxy;

// Version 5 of the usual protocol: agree on a way to log on, log on, name the target.
bool AskProxy(CStreamSocket& socket, const Proxy& proxy, const Address& target) {
    const bool logOn = !proxy.user.empty();
    std::string out{5, 1, char(logOn ? 2 : 0)};
    uint8_t answer[262];
    const auto receive = [&](size_t size) { return ReceiveExactly(socket, {answer, size}, kConnectTime); };
    if (!socket.SendAll(out.data(), int(out.size())) || !receive(2) || answer[1] != uint8_t(out[2])) return false;
    if (logOn) {
        const std::string user = proxy.user.substr(0, 255), password = proxy.password.substr(0, 255);
        out = std::string(1, 1) + char(user.size()) + user + char(password.size()) + password;
        if (!socket.SendAll(out.data(), int(out.size())) || !receive(2) || answer[1]) return false;
    }
    const std::string host = target.host.substr(0, 255);
    out = std::string{5, 1, 0, 3, char(host.size())} + host + char(target.port >> 8) + char(target.port);
    if (!socket.SendAll(out.data(), int(out.size())) || !receive(5) || answer[1]) return false;
    const int rest = answer[3] == 3 ? answer[4] + 2 : answer[3] == 4 ? 17 : 5;
    return receive(size_t(rest));
}

bool Connect(CStreamSocket& socket, const Address& address) {
    Proxy proxy;
    {
        CSingleLock lock(s_proxyLock);
        proxy = s_proxy;
    }
    const bool near = address.host.starts_with("127.") || address.host == "localhost";
    if (near || proxy.host.empty()) return socket.Connect(address.host, address.port, kConnectTime);
    if (socket.Connect(proxy.host, proxy.port, kConnectTime) && AskProxy(socket, proxy, address)) return true;
    SetLastSocketError(kProxyRefuses);
    return false;
}

bool ConnectToRunningMarket(CStreamSocket& socket, MarketPort port) {
    const int number = PortOfRunning("market", port == MarketPort::Line ? "line" : "data");
    return number > 0 && socket.Connect(kThisComputer, number, kConnectTime);
}

// It names its ports in the run folder once it listens.
bool StartMarket(CStreamSocket& socket, MarketPort port) {
    CProcess market;
    if (!market.Start({.commandLine = "market --any-port"}))
        return false; // the usual port may belong to the market of another suite folder
    const uint64_t begun = TickCount64();
    while (market.ExitCode() == CProcess::kStillRunning && TickCount64() - begun <= kMarketStartTime) {
        if (ConnectToRunningMarket(socket, port)) return true;
        Sleep(20);
    }
    return false;
}

bool ConnectToMarket(CStreamSocket& socket, MarketPort port) {
    const std::string fixed = GetPrivateProfileString("market", "address", "", 0, "tolbrin.ini");
    if (!fixed.empty() && port == MarketPort::Line) return Connect(socket, ParseAddress(fixed, 0));
    if (ConnectToRunningMarket(socket, port)) return true;
    if (!GetPrivateProfileInt("market", "start", 1, "tolbrin.ini")) return false;

    // Several feeds may want to start it at once; one does.
    CMutex starting("tolbrin market start");
    if (!starting.Lock(kMarketStartTime)) return false;
    const bool connected = ConnectToRunningMarket(socket, port) || StartMarket(socket, port);
    starting.Unlock();
    return connected;
}

} // namespace

bool ReceiveExactly(CStreamSocket& socket, std::span<uint8_t> out, DWORD patience) {
    while (!out.empty()) {
        const int got = socket.WaitReadable(patience) ? socket.Receive(out.data(), int(out.size())) : 0;
        if (got <= 0) return false;
        out = out.subspan(size_t(got));
    }
    return true;
}

void UseProxy(Proxy proxy) {
    CSingleLock lock(s_proxyLock);
    s_proxy = std::move(proxy);
}

Address ParseAddress(const std::string& text, int usualPort) {
    const size_t colon = text.find(':');
    return {text.substr(0, colon), colon == text.npos ? usualPort : ParseInt(text.substr(colon + 1))};
}

Dialer DialAddress(Address address) {
    return [address = std::move(address)](CStreamSocket& socket) { return Connect(socket, address); };
}

Dialer DialMarket(const std::string& server, MarketPort port) {
    if (server.empty() || server == kDataServerPattern || server == kThisComputer)
        return [port](CStreamSocket& socket) { return ConnectToMarket(socket, port); };
    return DialAddress(ParseAddress(server, 0));
}

int PortOfRunning(const std::string& program, const std::string& key) {
    const std::string note = RunFolder() + program;
    const auto noted = uint32_t(GetPrivateProfileInt(program, "process", 0, note));
    if (!noted) return 0;
    // The name counts too, since process numbers are used again.
    const auto isIt = [&](const ProcessInfo& process) { return process.id == noted && process.name == program + ".exe"; };
    const bool lives = noted == CurrentProcessId() || std::ranges::any_of(ListProcesses(), isIt);
    return lives ? GetPrivateProfileInt(program, key, 0, note) : 0;
}

} // namespace marketline
