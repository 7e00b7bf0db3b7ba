#include "daskel/app/StatusReport.h"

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

std::string StateText(CMainWindow& shell) {
    if (shell.Feed().status == kFeedRefused) return "Account Refused";
    if (Options().useFileForInput && (!shell.GetFileInput() || shell.GetFileInput()->WasNoRecording())) return "No Input File";
    return FeedCodeText(shell.Feed().code);
}

std::string InputText(CMainWindow& shell) {
    if (Options().useFileForInput) return "Recorded file";
    if (Options().internetConnection != 1) return "Broadcast receiver";
    const CDkSock* link = shell.Link();
    const bool broadcast = link && link->Broadcast().State() == BroadcastState::Enabled;
    return std::string(link && link->IsVedoServer() ? "VEDO: " : "") + (broadcast ? "Internet link with broadcast" : "Internet link");
}

std::string NewsText(CMainWindow& shell) {
    if (!shell.News()) return Options().noNewsServer ? "Off" : "Not connected";
    return shell.News()->IsConnected() ? "Connected" : "Connecting";
}

std::vector<StatusLine> FeedLines(CMainWindow& shell) {
    if (Options().useFileForInput) {
        const FileInput* file = shell.GetFileInput();
        return {{"File", PathTail(FileInput::ConfiguredPath())},
                {"Playback", !file              ? "Waiting for the file"
                             : file->HasEnded() ? "Ended"
                                                : "Running"}};
    }
    if (Options().internetConnection != 1)
        return {{"Serial port", shell.Receiver().portSetup.FormatPort()},
                {"Baud", std::to_string(shell.Receiver().portSetup.baud)},
                {"Channel", shell.Receiver().setup.channel}};
    return {{"Server", shell.ServerAddress()},
            {"Program", OrNone(shell.Link() ? shell.Link()->Banner() : "")},
            {"Account", OrNone(Options().internetUserName)},
            {"News", NewsText(shell)}};
}

std::string PortText(CMainWindow& shell) {
    const CDkSocks* server = shell.Sockets();
    if (!server) return "Off";
    if (!server->Port()) return "Not listening";
    return std::to_string(server->Port()) + (server->ListenFailures() ? " (this computer only)" : "");
}

std::string TaskText(CMainWindow& shell) {
    const CDiskRecord* task = shell.Tasks().Running();
    if (!task) return "None";
    const std::string name = LoadString(UINT(task->task));
    return task->total > 0 ? Format("%s (%d%%)", name, std::min<int64_t>(100, int64_t(task->done) * 100 / task->total)) : name;
}

std::string NoticeText(CMainWindow& shell) {
    const CDkSocks* server = shell.Sockets();
    if (!shell.LastNotice().empty() || !server || !server->ListenFailures()) return shell.LastNotice();
    return Format("Port %d is taken by another program. Other computers cannot connect until it is free.", server->WantedPort());
}

} // namespace

StatusReport MakeStatusReport(CMainWindow& shell) {
    return {.dataFlow = shell.Feed().PaneText() != texts::NoDataPane,
            .state = StateText(shell),
            .input = InputText(shell),
            .figures = {{"Clients", GroupedNumber(shell.Sockets() ? shell.Sockets()->GetConnectionCount() : 0)},
                        {"Symbols", GroupedNumber(shell.Subscriptions().CountUserSymbols(true))},
                        {"Records", GroupedNumber(shell.Database().TotalCount())}},
            .feed = FeedLines(shell),
            .service = {{"Port", PortText(shell)},
                        {"DDE", shell.Dde() ? "On" : "Off"},
                        {"Users", GroupedNumber(shell.Users().Count())},
                        {"Disk task", TaskText(shell)}},
            .notice = NoticeText(shell)};
}

std::string GroupedNumber(int64_t value) {
    constexpr ptrdiff_t kGroup = 3;
    std::string text = std::to_string(value);
    for (ptrdiff_t at = std::ssize(text) - kGroup; at > (value < 0 ? 1 : 0); at -= kGroup) text.insert(size_t(at), 1, ',');
    return text;
}
