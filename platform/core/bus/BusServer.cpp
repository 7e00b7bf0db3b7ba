#include "platform/core/bus/BusServer.h"

#include "platform/core/bus/Published.h"
#include "platform/core/include/BusFilter.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Services.h"
#include "platform/core/loop/ThreadLine.h"
#include "platform/core/loop/WindowTable.h"

#include <algorithm>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

BusServer::WakeUp::WakeUp() : file(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {}
BusServer::WakeUp::~WakeUp() { close(file); }

void BusServer::WakeUp::Call() const {
    const uint64_t one = 1;
    [[maybe_unused]] auto written = write(file, &one, sizeof one);
}

BusServer::BusServer() {
    const SocketName name(m_entry.Id());
    sockaddr_un address = {};
    address.sun_family = AF_UNIX;
    name.Text().copy(address.sun_path, sizeof address.sun_path - 1);
    m_listener = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    if (bind(m_listener, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0) listen(m_listener, 64);
    m_thread = std::thread([this] { Serve(); });
}

BusServer::~BusServer() {
    m_ending = true;
    m_wake->Call();
    m_thread.join();
    close(m_listener);
}

void BusServer::Accept() {
    const int socket = accept4(m_listener, nullptr, nullptr, SOCK_CLOEXEC);
    if (socket < 0) return;
    auto link = std::make_shared<BusLink>(socket);
    if (BusLink::IsOwnUser(socket)) m_links.emplace(socket, std::move(link));
}

void BusServer::Serve() {
    std::vector<pollfd> files;
    std::vector<uint8_t> request;
    while (!m_ending) {
        files.assign({{m_wake->file, POLLIN, 0}, {m_listener, POLLIN, 0}});
        for (const auto& [file, link] : m_links) files.push_back({file, short(POLLIN | (link->HasRest() ? POLLOUT : 0)), 0});
        poll(files.data(), files.size(), -1);
        if (files[0].revents) {
            uint64_t count;
            [[maybe_unused]] auto got = read(m_wake->file, &count, sizeof count);
        }
        for (size_t i = 2; i < files.size(); ++i) {
            if (!files[i].revents) continue;
            const std::shared_ptr<BusLink> link = m_links[files[i].fd];
            bool good = !(files[i].revents & POLLOUT) || link->WriteRest();
            if (files[i].revents & ~POLLOUT) good = link->Read() && good;
            while (link->Next(request)) Take(link, request); // also what came just before the peer left
            if (!good) m_links.erase(files[i].fd);
        }
        if (files[1].revents) Accept();
    }
    m_links.clear();
}

void BusServer::Take(const std::shared_ptr<BusLink>& link, std::span<const uint8_t> request) {
    ByteReader in(request);
    const auto call = BusCall(in.U8());
    Handle(call, in, [wake = m_wake, link](const ByteWriter& answer) {
        // A peer that is gone is found by the thread at its next look.
        if (link->Write(answer.Bytes()) && link->HasRest()) wake->Call();
    });
}

// The handlers of ui and of the program run on the GUI thread, like sent messages.
static void OnGuiThread(std::function<ByteWriter()> handler, std::function<void(const ByteWriter&)> answer) {
    auto result = std::make_shared<ByteWriter>();
    ThreadLine::Gui().Send({.answer = [result, answer](LRESULT) { answer(*result); },
                            .function =
                                [result, handler = std::move(handler)] {
                                    *result = handler();
                                    return LRESULT(1);
                                }});
}

constexpr size_t kMostWaiting = 10000; // posted messages, before more of them are dropped
constexpr UINT kInput[] = {WM_COMMAND, WM_SYSCOMMAND, WM_KEYDOWN, WM_KEYUP, WM_CHAR};

void BusServer::Handle(BusCall call, ByteReader& in, Answer answer) {
    if (call == BusCall::Request) {
        const std::string name = in.TextZ(), text = in.Text(in.Left());
        return OnGuiThread([=] { return Published::AnswerRequest(name, text); }, std::move(answer));
    }
    const HWND window = in.U32();
    ThreadLine* line = Published::Has(window) ? WindowTable::LineOf(window) : nullptr;
    if (call == BusCall::Send || call == BusCall::Post) {
        ThreadLine::Sent message{window, in.U32(), WPARAM(in.U64()), LPARAM(in.U64()), {}, {}};
        if (in.bad || !IsTakenFromBus(message.message)) line = nullptr;
        if (std::ranges::find(kInput, message.message) != std::end(kInput))
            message.function = [window, input = message.message, wParam = message.wParam, lParam = message.lParam] {
                return Published::TakesInput(window) ? SendMessage(window, input, wParam, lParam) : 0;
            };
        if (call == BusCall::Post) {
            if (line && line->Waiting() >= kMostWaiting) return OutputDebugString("bus: a window that takes no messages gets no more\n");
            if (line && message.function)
                PostFunction(message.function);
            else if (line)
                line->Post({message.window, message.message, message.wParam, message.lParam, {}});
            return;
        }
        message.answer = [answer = std::move(answer)](LRESULT result) {
            ByteWriter out;
            out.U64(uint64_t(result));
            answer(out);
        };
        if (line)
            line->Send(std::move(message));
        else
            message.answer(0);
        return;
    }
    const std::span<const uint8_t> left = in.Take(in.Left());
    OnGuiThread([=, arguments = std::vector(left.begin(), left.end())] { return Published::AnswerCall(window, call, arguments); },
                std::move(answer));
}
