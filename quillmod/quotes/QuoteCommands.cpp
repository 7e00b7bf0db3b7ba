// What the quote feed sends: symbols, and the conversation with the data-manager program.
#include "formats/records/Fields.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "quillmod/feeds/FeedOwner.h"
#include "quillmod/quotes/QuoteMgr.h"

#include <algorithm>

int CQuoteMgr::SendCommand(const std::string& text) {
    IConnectionProvider* const provider = m_manager.GetConnectionProvider();
    return provider ? provider->Send(GetHandle(), text.c_str(), tolbrin::kOnceNoImage)
                    : tolbrin::Request(GetHandle(), text.c_str(), tolbrin::kOnceNoImage);
}

void CQuoteMgr::SendText(const std::string& text) {
    if (IConnectionProvider* provider = m_manager.GetConnectionProvider())
        provider->Send(GetHandle(), text.c_str(), tolbrin::kOnce);
    else
        tolbrin::Request(GetHandle(), text.c_str(), tolbrin::kOnce);
}

int CQuoteMgr::RequestSymbol(const std::string& symbol, int open) {
    IConnectionProvider* const provider = m_manager.GetConnectionProvider();
    if (!provider) return tolbrin::Request(GetHandle(), symbol.c_str(), tolbrin::kLasting);
    if (open) provider->Send(GetHandle(), symbol.c_str(), tolbrin::kLasting);
    return 0;
}

void CQuoteMgr::ReleaseSymbol(const std::string& symbol) {
    if (IConnectionProvider* provider = m_manager.GetConnectionProvider())
        provider->ReleaseSymbol(GetHandle(), symbol.c_str());
    else
        tolbrin::Cancel(GetHandle(), symbol.c_str());
}

int CQuoteMgr::QueryServedSymbol(const char* symbol) { return tolbrin::IsServed(GetHandle(), symbol); }
void CQuoteMgr::SendActionText(const std::string& text) { tolbrin::Action(GetHandle(), text.c_str()); }
void CQuoteMgr::SendCloseCommand() { SendCommand("101,59,VESKCOMMAND_CLOSE(CLOSENOW)"); }

// The program obeys command words wherever they stand in a request. Only the question for option roots may come from outside.
bool CQuoteMgr::IsHarmlessRequest(std::string_view text) {
    constexpr std::string_view kCommand = "VESKCOMMAND_", kRootsCommand = "VESKCOMMAND_OPT(";
    const size_t first = text.starts_with(kRootsCommand) ? kCommand.size() : 0;
    return !text.starts_with("101,") && text.find(kCommand, first) == text.npos;
}

bool CQuoteMgr::FitsInCommand(std::string_view text) {
    constexpr size_t kLongestArgument = 63;
    const bool hasControls = std::ranges::any_of(text, [](char c) { return c < ' ' || c > '~'; });
    return text.size() <= kLongestArgument && !hasControls && text.find_first_of("()[],") == text.npos && IsHarmlessRequest(text);
}

void CQuoteMgr::LogOn() {
    constexpr size_t kLongestCommand = 129;
    const char* const last = m_flags & kWithExtraTexts ? "1" : !m_extra1.empty() || !m_extra2.empty() ? "0" : "";
    const std::string texts[] = {GetUser(), GetPassword(), m_extra1, m_extra2};
    const std::string command = Format("101,59,VESKCOMMAND_SET(%s|%s|%s|%s|%s)", texts[0], texts[1], texts[2], texts[3], last);
    // A mark inside a text would shift the ones behind it. The account itself travels in the connection's header.
    const bool clean =
        std::none_of(std::begin(texts), std::end(texts), [](const std::string& text) { return text.find_first_of("|,)") != text.npos; });
    if (clean && command.size() <= kLongestCommand) SendText(command);
    SendText("101,59,VESKCOMMAND_DEFAULT,60,111126");
    for (const char* symbol : {"$DKCIDR_", "VESKCOMMAND_OP", "VESKCOMMAND_TP", "VESKCOMMAND_NP", "VESKCOMMAND_HP"})
        tolbrin::Request(GetHandle(), symbol, tolbrin::kLasting);
}

// --- Pings: how long a request takes through each stage of its way ---

static constexpr int kFirstPingType = 426, kPingSymbolType = 448;
static constexpr std::string_view kPingNames[] = {
    "LRT_TYPE_PING_FNET_SEND",
    "LRT_TYPE_PING_VESK_SEND",
    "LRT_TYPE_PING_DM_SEND",
    "LRT_TYPE_PING_VDM_SEND",
    "LRT_TYPE_PING_VUVE_SEND",
    "LRT_TYPE_PING_AKDM_SEND",
    "LRT_TYPE_PING_TOLBRIN_SEND",
    "LRT_TYPE_PING_QMGR_SEND",
    "LRT_TYPE_PING_PELMOR",
    "LRT_TYPE_PING_QMGR_RETURN",
    "LRT_TYPE_PING_TOLBRIN_RETURN",
    "LRT_TYPE_PING_AKDM_RETURN",
    "LRT_TYPE_PING_VUVE_RETURN",
    "LRT_TYPE_PING_VDM_RETURN",
    "LRT_TYPE_PING_VDM_NAME",
    "LRT_TYPE_PING_VUVE_NAME",
    "LRT_TYPE_PING_USER_NAME",
    "LRT_TYPE_PING_CLIENT_IP",
    "LRT_TYPE_PING_DUZED_SEND",
    "LRT_TYPE_PING_DUZED_NAME",
    "LRT_TYPE_PING",
    "LRT_TYPE_PING_DM_NAME",
    "LRT_TYPE_PING_SYMBOL",
    "LRT_TYPE_TDBPING",
    "LRT_TYPE_PING_DM_RETURN",
    "LRT_TYPE_PING_CLIENT_IP_ENCRYPT",
};

int CQuoteMgr::FindPingType(std::string_view name) {
    const auto found = std::find(std::begin(kPingNames), std::end(kPingNames), name);
    return found == std::end(kPingNames) ? 0 : kFirstPingType + int(found - std::begin(kPingNames));
}

void CQuoteMgr::AskPingSymbol() { tolbrin::Request(GetHandle(), "101,59,VESKCOMMAND_INFO,448,PING_SYMBOL", tolbrin::kOnce); }

void CQuoteMgr::SetPingSymbol(const std::string& symbol) {
    if (symbol == m_pingSymbol) return;
    if (!m_pingSymbol.empty()) tolbrin::Cancel(GetHandle(), m_pingSymbol.c_str());
    m_pingSymbol = symbol;
    tolbrin::Request(GetHandle(), symbol.c_str(), tolbrin::kLasting);
}

void CQuoteMgr::ProcessPingRecord(tolbrin::Block* block) {
    std::string ping;
    for (int result = tolbrin::FirstField(block); result == tolbrin::kOk; result = tolbrin::NextField(block)) {
        const int id = tolbrin::FieldId(block), format = tolbrin::FieldFormat(block);
        if (id == 0) break;
        std::string value;
        if (format == kFieldText) {
            char text[256];
            int size = sizeof text;
            if (tolbrin::FieldText(block, text, &size) != tolbrin::kOk) continue;
            value = text;
            if (id == kPingSymbolType) SetPingSymbol(value);
        } else if (format == kFieldTime) {
            value = std::to_string(tolbrin::FieldTime(block));
        } else {
            continue;
        }
        const size_t name = size_t(id - kFirstPingType);
        if (name < std::size(kPingNames)) ping += Format("%s%s,%s", ping.empty() ? "" : ",", kPingNames[name], value);
    }
    m_manager.DeliverPing((ping + Format(",LRT_TYPE_PING_QMGR_SEND,%lld", Now())).c_str());
}
