// Connections that the library only opens: each is dialled and greeted on a thread of its own, then its socket goes to the caller.
#include "formats/records/RecordProtocol.h"
#include "outside/tolbrin/Library.h"
#include "outside/tolbrin/Log.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace tolbrin {
namespace {

constexpr DWORD kGreetingTime = 10000;
constexpr uint32_t kOwnPortFlag = 0x08000000; // the port is meant as it stands, also 1

constexpr struct {
    int32_t ofServer, told;
} kRefusals[] = {
    {kWrongUser, kRawWrongUser}, {kNoRights, kRawNoRights}, {kAlreadyConnected, kRawAlreadyConnected}, {kOldBuild, kRawOldBuild}};

struct Attempts {
    CCriticalSection lock;
    std::map<RawConnection*, std::shared_ptr<CStreamSocket>> running;
};
Attempts& TheAttempts() {
    static auto* const attempts = new Attempts; // their threads may outlive the end of the program
    return *attempts;
}

// Reads no further than the header: the records behind it are the caller's.
int32_t Greet(CStreamSocket& socket, ConnectionHeader header, std::span<uint8_t> answer) {
    int port;
    socket.GetSockName(header.clientAddress, port);
    const std::vector<uint8_t> greeting = header.Write();
    if (!socket.SendAll(greeting.data(), int(greeting.size())) || !ReceiveExactly(socket, answer, kGreetingTime)) return kRawNoServer;
    if (header.Read(answer) <= 0) return kRawNoServer;
    const auto* const refusal = std::ranges::find(kRefusals, header.status, [](const auto& row) { return row.ofServer; });
    return refusal == std::end(kRefusals) ? header.status : refusal->told;
}

} // namespace

int OpenRaw(const char* host, const char* user, const char* password, int port, int build, RawConnection* result, HWND window, UINT message,
            uint32_t flags) {
    if (!host || !*host || !user || !password || !result) return kRefused;
    if (port == kUsualPort && !(flags & kOwnPortFlag)) port = kDataManagerPort;
    const Dialer dial = host == std::string_view(kDataServerPattern) ? DialMarket(host, MarketPort::Data) : DialAddress({host, port});
    ConnectionHeader header = ClientHeader({host, user, password, Library::Get().Program()});
    header.build = uint16_t(build);

    const auto socket = std::make_shared<CStreamSocket>();
    Attempts& attempts = TheAttempts();
    CSingleLock lock(attempts.lock);
    attempts.running[result] = socket;
    *result = {};
    CThread thread;
    thread.Start([=, &attempts, server = std::string(host)] {
        RawConnection outcome;
        if (dial(*socket))
            outcome.status = Greet(*socket, header, outcome.header);
        else
            outcome.status = GetLastSocketError() == kProxyRefuses ? kRawProxyRefuses : kRawNoServer;
        Log(2, Format("Raw connection to %s: %d", server, outcome.status));

        CSingleLock handingOver(attempts.lock);
        const auto attempt = attempts.running.find(result);
        if (attempt == attempts.running.end() || attempt->second != socket) return 0;
        attempts.running.erase(attempt);
        if (outcome.status == kOk) outcome.socket = socket->Detach();
        *result = outcome;
        PostMessage(window, message);
        return 0;
    });
    thread.Abandon();
    return kOk;
}

int AbortRaw(RawConnection* result) {
    if (!result) return kRefused;
    Attempts& attempts = TheAttempts();
    CSingleLock lock(attempts.lock);
    attempts.running.erase(result); // its thread ends by itself and closes what it has
    if (CStreamSocket untaken; result->socket && untaken.Attach(result->socket)) untaken.Close();
    *result = {};
    return kOk;
}

} // namespace tolbrin
