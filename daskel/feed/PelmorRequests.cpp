// How the program asks the data service for what its clients want: at the receiver, on the internet link and on the news link.
#include "daskel/base/CmdLine.h"
#include "daskel/base/Exchanges.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/db/ND.h"
#include "daskel/feed/DkHl.h"
#include "daskel/feed/DkSock.h"
#include "daskel/feed/Pelmor.h"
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

std::string CategoryFilter(std::string_view mask) { return (Options().realTimeOnly ? "/QGC" : "/QGG") + std::string(mask); }

// A comma would begin another field of the transaction.
std::string AsField(std::string text) {
    std::ranges::replace(text, ',', ' ');
    return text;
}

} // namespace

bool CPelmor::IsWanted(std::string_view name) const {
    return m_subscriptions.GetSymbolInterest(name, kNoExchange, kNoRecordKind, InterestMode::All)
           & (interest::SymbolEntry | interest::SymbolDde | interest::SymbolSocket);
}

bool CPelmor::IsIn(DeliveryState state) const { return m_subscriptions.GetDeliveryState() == state; }

void CPelmor::TellNewsLink(std::string_view symbol, CDkHl::Kind kind, bool remove) const {
    if (CDkHl* news = m_host.News(); news && news->IsConnected()) news->SubscribeNews(symbol, kind, remove);
}

// Neither the receiver nor an older server knows filters.
std::string CPelmor::WithoutUnknownFilter(std::string_view symbol) const {
    const bool knowsFilters = m_options.internetConnection == 1 && (!m_host.Link() || m_host.Link()->IsNewerServer());
    return knowsFilters || Contains(symbol, "VESKCOMMAND_OPT") ? std::string(symbol) : TrimRight(Before(symbol, '('));
}

int CPelmor::ItemsPerPass() const {
    if (m_options.uploadFactor > 0 && m_options.IsInternetInput()) return 1;
    if (m_options.internetConnection == 1 && m_options.multicast) return std::max(m_db.TimerStep(), kLeastMulticastItems);
    return m_host.Link() ? kItemsPerPass * std::max(m_options.speedFactor, 1) : 1;
}

void CPelmor::MirrorOnLink(std::string_view command) {
    const auto mirror = std::ranges::find(kMirrors, command, &Mirror::command);
    if (mirror == std::end(kMirrors)) return;
    if (command.starts_with("/#H")) TellNewsLink("ALL_HEADLINE", CDkHl::NewsRequest, mirror->cancel);
    CDkSock* const link = m_host.Link();
    if (!link) return;

    for (const std::string_view name : mirror->names) {
        if (name.empty()) break;
        const CategorySwitch* category = FindCategoryOfList(name);
        const bool onlyOnDemand = category && !category->setting;
        if (mirror->cancel) {
            if (!onlyOnDemand || !IsWanted(name)) link->QueueCancel(name);
        } else if (name == "LIST_FILE") {
            link->RequestSymbol(Format("101,59,LIST_FILE,62,%d,7,1,", Now()));
        } else if (name == "LIST_HEADLINE") {
            if (Options().web || Options().midLdm == 1) link->RequestSymbol(name);
        } else if (!onlyOnDemand || setup.IsOn(category->category)) {
            if (name.starts_with("LIST_")) WriteLog(Format("Sending %s", name));
            link->RequestSymbol(name);
        }
    }
}

void CPelmor::DrainSubscriptionQueue() {
    if (!m_host.IsReady()) return;
    if (CDkSock* link = m_host.Link()) link->SendQueued();
    for (int left = ItemsPerPass(); left > 0; --left) {
        const std::optional<FeedRequest> request = m_subscriptions.TakeFeedRequest();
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
    if (CDkSock* link = m_host.Link()) SubscribeOnLink(*link, base, items);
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
        m_subscriptions.AddCategoryFlags(mask);
        if (IsIn(DeliveryState::Delivering)) SendIfReceiverFeed(CategoryFilter(mask));
        TellNewsLink(base, CDkHl::HeadlineSymbol, false);
    } else if (!list && !IsIn(DeliveryState::Stopped) && !MakeRootSymbol(base).empty()) {
        AddReceiverSymbol(base);
        if (!Contains(base, '*')) m_subscriptions.SetDeliveryState(DeliveryState::Waiting);
    }
}

void CPelmor::AddReceiverSymbol(std::string_view symbol) {
    if (!Contains(symbol, '/')) SendIfReceiverFeed(Format("/^I%s", symbol));
    TellNewsLink(symbol, CDkHl::HeadlineSymbol, false);
}

// A list or chain brings updates only; its present values come with its LIST_ form.
void CPelmor::SubscribeOnLink(CDkSock& link, const std::string& base, const std::string& items) {
    if (base.starts_with(kAllPrefix)) {
        const std::string_view word = GetSymbolWord(std::string_view(base).substr(kAllPrefix.size()), false);
        if (!word.empty() && word != "HEADLINE") link.RequestSymbol(Format("LIST_%s", word));
    }
    link.RequestSymbol(base + items);
    m_subscriptions.SetDeliveryState(DeliveryState::Delivering);

    const bool chain = Contains(base.substr(0, base.find_first_of("=-")), '*');
    if (chain && items.empty() && !Contains(base, "LIST_") && !Contains(base, "VESKCOMMAND_")) link.RequestSymbol("LIST_" + base);
}

// Unsubscribing

void CPelmor::Unsubscribe(std::string_view symbol) {
    if (IsWanted(symbol)) return; // again, since the request was queued
    if (Contains(symbol, kAllPrefix)) {
        UnsubscribeList(symbol);
    } else if (!IsIn(DeliveryState::Stopped) && !MakeRootSymbol(symbol).empty()) {
        RemoveReceiverSymbol(symbol);
        SendCommand("/W");
        m_subscriptions.SetDeliveryState(DeliveryState::Waiting);
    }
    if (IsIn(DeliveryState::Waiting)) SendCommand("/F");
    CDkSock* const link = m_host.Link();
    if (!link) return;
    // The server knows a chain without its filter, and other clients may still use it under theirs.
    const std::string known = WithoutUnknownFilter(symbol);
    if (known == symbol || !IsWanted(known)) link->QueueCancel(known);
    m_subscriptions.SetDeliveryState(DeliveryState::Delivering);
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
    const std::string stillWanted = m_subscriptions.GetSubscribedNewsMask();
    for (size_t i = 0; i < std::min(mask.size(), stillWanted.size()); ++i)
        mask[i] = char(kNoCategory | (mask[i] & ~stillWanted[i] & kCategoryBits));
    m_subscriptions.RemoveCategoryFlags(mask);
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
    if (CDkSock* link = m_host.Link()) RequestFromServer(*link);
    for (const char* command : {"/#Q", "/#B", "/BS", "/#S", "/#I", "/#R", "/#X", "/#Z", "/#V"}) SendCommand(command);
    SelectChannel();
    if (!m_host.IsReady()) return false;

    m_host.OnFeedReady();
    m_subscriptions.SetDeliveryState(DeliveryState::Delivering);
    if (IsOpen()) {
        m_port.ActAsIfXon();
        WriteChar(kXon);
    }
    SendCategoryCommands();
    return true;
}

void CPelmor::RequestFromServer(CDkSock& link) {
    link.SendStartupRequests();
    for (const char* name : {"MESSAGE_STATUS", "MESSAGE_DISCONNECT", "VESKCOMMAND_IDS"}) link.RequestSymbol(name);
    WriteLog("Requesting USER ENTITLEMENTS...");
    for (const auto& row : kProfiles) RequestProfile(row.profile);
    m_options.otherProfileCame = m_options.newsProfileCame = m_options.tickProfileCame = false;
    m_options.profileRequestTime = Now();
}

void CPelmor::RequestProfile(Profile profile) {
    const auto row = std::ranges::find_if(kProfiles, [&](const auto& each) { return each.profile == profile; });
    CDkSock* const link = m_host.Link();
    if (!link) return;
    link->RequestSymbol(
        Format("101,59,%s,73,%s,77,%s", row->command, AsField(Options().internetUserName), AsField(Options().internetPassword)));
    WriteLog(Format("Requesting... VESKCOMMAND_%s_PROFILEUSER", row->name));
}

void CPelmor::SendCategoryCommands() {
    const auto sendIfOn = [this](Category category) {
        if (setup.IsOn(category)) SendCommand(GetCategorySwitch(category).onCommand);
    };
    SendCommand("/#W");
    sendIfOn(Category::Gainers);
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
    SendCommand(CategoryFilter(m_subscriptions.GetSubscribedNewsMask()));
    SendIfReceiverFeed("/A");
}

int CPelmor::SelectChannel() {
    constexpr size_t kLongestChannelName = 10;
    if (setup.channel == "SCAN") return 0;
    const bool named = setup.channel.find_first_of(".ABCDEFGHIJKLMNOPQRSTUVWXYZ+") != std::string::npos;
    return SendCommand("/U" + (named ? setup.channel.substr(0, kLongestChannelName) : Format("%03d", ParseInt(setup.channel))));
}
