#include "daskel/app/StatusReport.h"

#include "daskel/Daskel.h"
#include "daskel/app/MainWindow.h"
#include "daskel/base/CmdLine.h"
#include "daskel/base/Strings.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/DkAuths.h"
#include "daskel/delivery/DkSocks.h"
#include "daskel/feed/DkHl.h"
#include "daskel/feed/DkSock.h"
#include "daskel/feed/FileInput.h"
#include "daskel/feed/Pelmor.h"
#include "daskel/feed/UDPFlow.h"
#include "daskel/subscriptions/Vesk.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"

namespace {

std::string OrNone(const std::string& text) { return text.empty() ? "None" : text; }

std::string StateText() {
    if (g_receiver->GetStatusByte() == kFeedRefused) return "Account Refused";
    if (Options().useFileForInput && !g_main->GetFileInput()) return "No Input File";
    return FeedCodeText(g_receiver->GetStatusCode());
}

std::string InputText() {
    if (Options().useFileForInput) return "Recorded file";
    if (Options().internetConnection != 1) return "Broadcast receiver";
    const bool broadcast = g_link && g_link->Broadcast().State() == BroadcastState::Enabled;
    return std::string(g_link && g_link->IsVedoServer() ? "VEDO: " : "") + (broadcast ? "Internet link with broadcast" : "Internet link");
}

std::string NewsText() {
    if (!g_news) return Options().noNewsServer ? "Off" : "Not connected";
    return g_news->IsConnected() ? "Connected" : "Connecting";
}

std::vector<StatusLine> FeedLines() {
    if (Options().useFileForInput) {
        const FileInput* file = g_main->GetFileInput();
        return {{"File", PathTail(FileInput().Path())},
                {"Playback", !file              ? "Waiting for the file"
                             : file->HasEnded() ? "Ended"
                                                : "Running"}};
    }
    if (Options().internetConnection != 1)
        return {{"Serial port", g_receiver->portSetup.FormatPort()},
                {"Baud", std::to_string(g_receiver->portSetup.baud)},
                {"Channel", g_receiver->setup.channel}};
    return {{"Server", g_main->ServerAddress()},
            {"Program", OrNone(g_link ? g_link->Banner() : "")},
            {"Account", OrNone(Options().internetUserName)},
            {"News", NewsText()}};
}

std::string PortText() {
    if (!g_socks) return "Off";
    if (!g_socks->Port()) return "Not listening";
    return std::to_string(g_socks->Port()) + (g_socks->ListenFailures() ? " (this computer only)" : "");
}

std::string TaskText() {
    const CDiskRecord* task = g_main->Tasks().Running();
    if (!task) return "None";
    const std::string name = LoadString(UINT(task->task));
    return task->total > 0 ? Format("%s (%d%%)", name, std::min<int64_t>(100, int64_t(task->done) * 100 / task->total)) : name;
}

std::string NoticeText() {
    if (!g_main->LastNotice().empty() || !g_socks || !g_socks->ListenFailures()) return g_main->LastNotice();
    return Format("Port %d is taken by another program. Other computers cannot connect until it is free.", g_socks->WantedPort());
}

} // namespace

StatusReport MakeStatusReport() {
    return {.dataFlow = g_receiver->GetPaneText() != texts::NoDataPane,
            .state = StateText(),
            .input = InputText(),
            .figures = {{"Clients", GroupedNumber(g_socks ? g_socks->GetConnectionCount() : 0)},
                        {"Symbols", GroupedNumber(g_vesk->CountUserSymbols(true))},
                        {"Records", GroupedNumber(g_db->TotalCount())}},
            .feed = FeedLines(),
            .service = {{"Port", PortText()},
                        {"DDE", g_dde ? "On" : "Off"},
                        {"Users", GroupedNumber(g_auths->Count())},
                        {"Disk task", TaskText()}},
            .notice = NoticeText()};
}

std::string GroupedNumber(int64_t value) {
    constexpr ptrdiff_t kGroup = 3;
    std::string text = std::to_string(value);
    for (ptrdiff_t at = std::ssize(text) - kGroup; at > (value < 0 ? 1 : 0); at -= kGroup) text.insert(size_t(at), 1, ',');
    return text;
}
