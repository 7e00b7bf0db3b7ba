// How the program asks the data service for what its clients want: at the receiver, on the internet link and on the news link.
#include "daskel/Daskel.h"
#include "daskel/app/MainWindow.h"
#include "daskel/base/CmdLine.h"
#include "daskel/base/Exchanges.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/db/ND.h"
#include "daskel/feed/DkHl.h"
#include "daskel/feed/DkSock.h"
#include "daskel/feed/Pelmor.h"
#include "daskel/subscriptions/Interest.h"
#include "daskel/subscriptions/Vesk.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

namespace {

constexpr int kItemsPerPass = 10, kLeastMulticastItems = 100;
constexpr char kXon = 17;
constexpr std::string_view kAllCategories = "______________", kAllPrefix = "ALL_";

// clang-format off
// What a receiver command means on the internet link.
constexpr struct Mirror { std::string_view command; bool cancel; std::array<std::string_view, 3> names; } kMirrors[] = {
    {"/#H",                false, {"LIST_HEADLINE", "ALL_HEADLINE", "ALL_NEWSSTORY"}},
    {"/#HS",               true,  {"LIST_HEADLINE", "ALL_HEADLINE", "ALL_NEWSSTORY"}},
    {"/#G",                false, {"LIST_GAINER", "ALL_GAINER"}},
    {"/#GS",               true,  {"LIST_GAINER", "ALL_GAINER"}},
    {"/QGG@@@@@P@@@@@@@@", false, {"LIST_NEWSALERT", "ALL_NEWSALERT"}},
    {"/QGN@@@@@P@@@@@@@@", true,  {"LIST_NEWSALERT", "ALL_NEWSALERT"}},
    {"/QGN@@@@@P@@",       true,  {"LIST_NEWSALERT", "ALL_NEWSALERT"}},
    {"/#F",                false, {"LIST_FILE", "ALL_FILE"}},
    {"/#FS",               true,  {"ALL_FILE"}},
    {"/#A",                false, {"ALL_SPORT"}},
    {"/#AS",               true,  {"ALL_SPORT"}},
    {"/#P",                false, {"ALL_PASS"}},
    {"/#PS",               true,  {"ALL_PASS"}},
};

constexpr struct { Profile profile; const char *command, *name; } kProfiles[] = {
    {Profile::Other, "VESKCOMMAND_OPU", "OTHER"}, {Profile::News, "VESKCOMMAND_NPU", "NEWS"}, {Profile::Tick, "VESKCOMMAND_TPU", "TICK"}};
// clang-format on

bool IsWanted(std::string_view name) {
    return GetSymbolInterest(name, kNoExchange, kNoRecordKind, InterestMode::All)
           & (interest::SymbolEntry | interest::SymbolDde | interest::SymbolSocket);
}

bool IsIn(DeliveryState state) { return g_vesk->GetDeliveryState() == state; }

void TellNewsLink(std::string_view symbol, CDkHl::Kind kind, bool remove) {
    if (g_news && g_news->IsConnected()) g_news->SubscribeNews(symbol, kind, remove);
}

// Neither the receiver nor an older server knows filters.
std::string WithoutUnknownFilter(std::string_view symbol) {
    const bool knowsFilters = Options().internetConnection == 1 && (!g_link || g_link->IsNewerServer());
    return knowsFilters || Contains(symbol, "VESKCOMMAND_OPT") ? std::string(symbol) : TrimRight(Before(symbol, '('));
}

std::string CategoryFilter(std::string_view mask) { return (Options().realTimeOnly ? "/QGC" : "/QGG") + std::string(mask); }

// A comma would begin another field of the transaction.
std::string AsField(std::string text) {
    std::ranges::replace(text, ',', ' ');
    return text;
}

int ItemsPerPass() {
    const CCmdLine& options = Options();
    if (options.uploadFactor > 0 && options.IsInternetInput()) return 1;
    if (options.internetConnection == 1 && options.multicast) return std::max(g_db->TimerStep(), kLeastMulticastItems);
    return g_link ? kItemsPerPass * std::max(options.speedFactor, 1) : 1;
}

} // namespace

void CPelmor::MirrorOnLink(std::string_view command) {
    const auto mirror = std::ranges::find(kMirrors, command, &Mirror::command);
    if (mirror == std::end(kMirrors)) return;
    if (command.starts_with("/#H")) TellNewsLink("ALL_HEADLINE", CDkHl::NewsRequest, mirror->cancel);
    if (!g_link) return;

    for (const std::string_view name : mirror->names) {
        if (name.empty()) break;
        const CategorySwitch* category = FindCategoryOfList(name);
        const bool onlyOnDemand = category && !category->setting;
        if (mirror->cancel) {
            if (!onlyOnDemand || !IsWanted(name)) g_link->QueueCancel(name);
        } else if (name == "LIST_FILE") {
            g_link->RequestSymbol(Format("101,59,LIST_FILE,62,%d,7,1,", Now()));
        } else if (name == "LIST_HEADLINE") {
            if (Options().web || Options().midLdm == 1) g_link->RequestSymbol(name);
        } else if (!onlyOnDemand || setup.IsOn(category->category)) {
            if (name.starts_with("LIST_")) WriteLog(Format("Sending %s", name));
            g_link->RequestSymbol(name);
        }
    }
}

void CPelmor::DrainSubscriptionQueue() {
    if (g_main && !g_main->IsReady()) return;
    if (g_link) g_link->SendQueued();
    for (int left = ItemsPerPass(); g_vesk && left > 0; --left) {
        const std::optional<FeedRequest> request = g_vesk->TakeFeedRequest();
        if (!request) return;
        if (request->kind == FeedRequest::Subscribe)
            Subscribe(request->symbol);
        else
            Unsubscribe(request->symbol);
    }
}

// Subscribing

void CPelmor::Subscribe(std::string_view symbol) {
    std::string name(symbol);
    const std::string items = AppendBracedList("", SplitBracedList(name));
    const std::string base = WithoutUnknownFilter(TrimRight(Before(symbol, '{')));
    SubscribeAtReceiver(base);
    if (IsIn(DeliveryState::Waiting)) SendIfReceiverFeed(CategoryFilter(kAllCategories));
    if (g_link) SubscribeOnLink(base, items);
}

void CPelmor::SubscribeAtReceiver(const std::string& base) {
    const bool list = Contains(base, kAllPrefix);
    const CategorySwitch* category = list ? FindCategoryOfList(base) : nullptr;
    if (Contains(base, "PASS_")) category = &GetCategorySwitch(Category::Pass);

    if (category) {
        SendIfReceiverFeed(category->onCommand);
        setup.Switch(category->category, true);
    } else if (list && !Contains(base, "FILE")) {
        const std::string mask = GetNewsCategoryMask(base);
        g_vesk->AddCategoryFlags(mask);
        if (IsIn(DeliveryState::Delivering)) SendIfReceiverFeed(CategoryFilter(mask));
        TellNewsLink(base, CDkHl::HeadlineSymbol, false);
    } else if (!list && !IsIn(DeliveryState::Stopped) && !MakeRootSymbol(base).empty()) {
        AddReceiverSymbol(base);
        if (!Contains(base, '*')) g_vesk->SetDeliveryState(DeliveryState::Waiting);
    }
}

void CPelmor::AddReceiverSymbol(std::string_view symbol) {
    if (!Contains(symbol, '/')) SendIfReceiverFeed(Format("/^I%s", symbol));
    TellNewsLink(symbol, CDkHl::HeadlineSymbol, false);
}

// A list or chain brings updates only; its present values come with its LIST_ form.
void CPelmor::SubscribeOnLink(const std::string& base, const std::string& items) {
    if (base.starts_with(kAllPrefix)) {
        const std::string_view word = GetSymbolWord(std::string_view(base).substr(kAllPrefix.size()), false);
        if (!word.empty() && word != "HEADLINE") g_link->RequestSymbol(Format("LIST_%s", word));
    }
    g_link->RequestSymbol(base + items);
    g_vesk->SetDeliveryState(DeliveryState::Delivering);

    const bool chain = Contains(base.substr(0, base.find_first_of("=-")), '*');
    if (chain && items.empty() && !Contains(base, "LIST_") && !Contains(base, "VESKCOMMAND_")) g_link->RequestSymbol("LIST_" + base);
}

// Unsubscribing

void CPelmor::Unsubscribe(std::string_view symbol) {
    if (IsWanted(symbol)) return; // again, since the request was queued
    if (Contains(symbol, kAllPrefix)) {
        UnsubscribeList(symbol);
    } else if (!IsIn(DeliveryState::Stopped) && !MakeRootSymbol(symbol).empty()) {
        RemoveReceiverSymbol(symbol);
        SendCommand("/W");
        g_vesk->SetDeliveryState(DeliveryState::Waiting);
    }
    if (IsIn(DeliveryState::Waiting)) SendCommand("/F");
    if (!g_link) return;
    // The server knows a chain without its filter, and other clients may still use it under theirs.
    const std::string known = WithoutUnknownFilter(symbol);
    if (known == symbol || !IsWanted(known)) g_link->QueueCancel(known);
    g_vesk->SetDeliveryState(DeliveryState::Delivering);
}

void CPelmor::UnsubscribeList(std::string_view symbol) {
    if (const CategorySwitch* category = FindCategoryOfList(symbol)) {
        setup.Switch(category->category, false);
        SendCommand(category->offCommand);
        return;
    }
    if (Contains(symbol, "FILE")) return;
    constexpr char kNoCategory = '@', kCategoryBits = 0x3F;
    std::string mask = GetNewsCategoryMask(symbol);
    const std::string stillWanted = g_vesk->GetSubscribedNewsMask();
    for (size_t i = 0; i < std::min(mask.size(), stillWanted.size()); ++i)
        mask[i] = char(kNoCategory | (mask[i] & ~stillWanted[i] & kCategoryBits));
    g_vesk->RemoveCategoryFlags(mask);
    if (IsIn(DeliveryState::Delivering)) SendIfReceiverFeed("/QGN" + mask);
    TellNewsLink(symbol, CDkHl::HeadlineSymbol, true);
}

void CPelmor::RemoveReceiverSymbol(std::string_view symbol) {
    const std::string known = WithoutUnknownFilter(symbol);
    if (known != symbol && IsWanted(known)) return;
    if (!Contains(known, '/')) SendIfReceiverFeed("/X" + known);
    // The news link knows a stock without its regional letter.
    if (!IsWanted(Before(known, '='))) TellNewsLink(known, CDkHl::HeadlineSymbol, true);
}

// A feed that has become ready

bool CPelmor::RequestEntitlements() {
    if (Options().shuttingDown) return false;
    if (g_link) RequestFromServer();
    for (const char* command : {"/#Q", "/#B", "/BS", "/#S", "/#I", "/#R", "/#X", "/#Z", "/#V"}) SendCommand(command);
    SelectChannel();
    if (!g_main || !g_main->IsReady()) return false;

    g_main->StartSocketServer();
    g_vesk->SetDeliveryState(DeliveryState::Delivering);
    if (IsOpen()) {
        m_port.ActAsIfXon();
        WriteChar(kXon);
    }
    SendCategoryCommands();
    g_main->PostMessage(CMainWindow::kService, CMainWindow::kStartDde);
    return true;
}

void CPelmor::RequestFromServer() {
    g_link->SendStartupRequests();
    for (const char* name : {"MESSAGE_STATUS", "MESSAGE_DISCONNECT", "VESKCOMMAND_IDS"}) g_link->RequestSymbol(name);
    WriteLog("Requesting USER ENTITLEMENTS...");
    for (const auto& row : kProfiles) RequestProfile(row.profile);
    g_options->otherProfileCame = g_options->newsProfileCame = g_options->tickProfileCame = false;
    g_options->profileRequestTime = Now();
}

void CPelmor::RequestProfile(Profile profile) {
    const auto row = std::ranges::find_if(kProfiles, [&](const auto& each) { return each.profile == profile; });
    if (!g_link) return;
    g_link->RequestSymbol(
        Format("101,59,%s,73,%s,77,%s", row->command, AsField(Options().internetUserName), AsField(Options().internetPassword)));
    WriteLog(Format("Requesting... VESKCOMMAND_%s_PROFILEUSER", row->name));
}

void CPelmor::SendCategoryCommands() {
    const auto sendIfOn = [this](Category category) {
        if (setup.IsOn(category)) SendCommand(GetCategorySwitch(category).onCommand);
    };
    SendCommand("/#W");
    sendIfOn(Category::Gainers);
    g_main->CheckDataFolders();
    if (!std::exchange(m_startCommandsSent, true)) {
        SelectChannel();
        SendCommand(GetSpeedCommand());
        for (const char* command : {"/YTG", "/D", "/N"}) SendCommand(command);
    }
    for (const char* command : {"/OCBOL", "/#F", "/#FB"}) SendCommand(command);
    sendIfOn(Category::Sports);
    sendIfOn(Category::Pass);
    if (Options().internetConnection == 0) SendCommand("/#P");
    sendIfOn(Category::Headlines);
    sendIfOn(Category::NewsAlerts);
    SendCommand(CategoryFilter(g_vesk->GetSubscribedNewsMask()));
    SendIfReceiverFeed("/A");
}

int CPelmor::SelectChannel() {
    constexpr size_t kMostListedChannels = 5, kLongestChannelName = 10;
    if (setup.kind == CPelmorSetup::kKindWithChannelList) {
        if (setup.channelList.empty()) return 0;
        SendCommand("/$C" + SplitToArray(setup.channelList, ' ', kMostListedChannels).back());
    }
    if (setup.channel == "SCAN") return 0;
    const bool named = setup.channel.find_first_of(".ABCDEFGHIJKLMNOPQRSTUVWXYZ+") != std::string::npos;
    return SendCommand("/U" + (named ? setup.channel.substr(0, kLongestChannelName) : Format("%03d", ParseInt(setup.channel))));
}
