#include "client/session/SymbolBook.h"

#include "ECommon/Globals.h"
#include "client/operators/OperatorMgr.h"
#include "client/refdata/RefData.h"
#include "client/refdata/Symbology.h"
#include "client/session/KwoMain.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Text.h"

namespace {

constexpr size_t kLongestSymbol = 255;
constexpr int32_t kAskAgainMs = 30000;
constexpr char kDelayedMark[] = "{D}";

// As users write it, without the marks that only say how they want it.
std::string PlainSymbol(const char* text, bool& delayed) {
    std::string symbol = Upper(Trim(text ? text : "")).substr(0, kLongestSymbol);
    delayed = symbol.ends_with(kDelayedMark);
    if (delayed) symbol.resize(symbol.size() - std::size(kDelayedMark) + 1);
    if (symbol.starts_with('=') || symbol.starts_with('~')) symbol.erase(0, 1);
    return symbol;
}

std::vector<uint16_t> ReadCodes(const std::string& text) {
    std::vector<uint16_t> codes;
    for (const std::string& code : Split(text, ','))
        if (!code.empty()) codes.push_back(uint16_t(atoi(code.c_str())));
    return codes;
}

} // namespace

bool SymbolBook::IsLocal(const std::string& text) const {
    const CGlobals& globals = Globals();
    return globals.m_LogonSettings.UseZentrik && !(text.starts_with("RV:") && globals.m_bMaintainArkwellConnection);
}

SymbolHandle SymbolBook::GetEASymbol(const char* text, uint8_t* delayed, Operator* notify) {
    bool wantsDelayed = false;
    const std::string symbol = PlainSymbol(text, wantsDelayed);
    if (delayed) *delayed = wantsDelayed;
    if (symbol.empty()) return 0;

    RefData& data = TheRefData();
    if (const char* official = data.officialSymbols.GetString(symbol.c_str()); official && official[0] && official[1]) {
        const SymbolHandle handle = data.atoms.Add(official + 1);
        if (m_symbols.contains(handle)) return handle;
        // Known from an earlier run only. The data manager tells its trading hours at once; without them charts would get wrong bins.
        if (Globals().m_LogonSettings.UseZentrik) {
            if (m_badSymbols.contains(symbol)) NoteNotFound(symbol); // and is asked for on: it comes back with its server
            StartLookup(symbol, wantsDelayed, notify);
            return 0;
        }
        m_symbols[handle] = {.handle = handle, .internal = official + 1};
        StartLookup(symbol, wantsDelayed, nullptr);
        return handle;
    }
    if (m_badSymbols.contains(symbol) || HasForeignLetter(symbol)) { // the data manager would ask for a blank in its place
        NoteNotFound(symbol);
        if (notify) TellNotFound(symbol, wantsDelayed, notify->GetId());
        return 0;
    }
    StartLookup(symbol, wantsDelayed, notify);
    return 0;
}

void SymbolBook::NoteNotFound(const std::string& symbol) const {
    if (OperatorMgr* operators = m_session.FindOperatorMgr()) operators->NoteRefusal(symbol + " not found.");
}

void SymbolBook::TellNotFound(const std::string& text, bool delayed, OpId op) {
    m_session.Host().Queue([this, text, delayed, op] {
        if (OperatorMgr* operators = m_session.FindOperatorMgr()) operators->RekeyOperator(op, text.c_str(), 0, delayed);
    });
}

void SymbolBook::StartLookup(const std::string& text, bool delayed, Operator* notify) {
    m_metOpenLookup = true;
    const std::string mapped = TheRefData().a2z.Map(text.c_str());
    Lookup& lookup = m_lookups[mapped.empty() ? text : mapped];
    if (lookup.text.empty()) lookup.text = mapped.empty() ? text : mapped;
    if (std::find(lookup.asked.begin(), lookup.asked.end(), text) == lookup.asked.end()) lookup.asked.push_back(text);
    if (notify) lookup.waiting.push_back({notify->GetId(), text, delayed});
    if (!lookup.sent) SendLookup(lookup);
}

// Without its service, or before the data manager is there, the lookup waits for the logon.
void SymbolBook::SendLookup(Lookup& lookup) {
    const bool local = IsLocal(lookup.text);
    EClient* client = m_session.GetClient(local);
    lookup.sent = 0;
    if (client && m_session.IsLoggedOn(local)) {
        E_LOG("Rqst SymbolInfo %s", lookup.text);
        SymbolInfoRequest request;
        request.type = local ? KWOMSG_SYMBOLINFO_ZENTRIK : KWOMSG_SYMBOLINFO;
        request.symbol = lookup.text;
        if (client->Send(request)) lookup.sent = std::max(uint32_t(ClockMs()), 1u);
    }
    if (lookup.sent)
        m_sent.push_back({lookup.sent, lookup.text});
    else
        m_hasUnsent = true;
}

void SymbolBook::OnSymbolInfo(const SymbolInfoAnswer& answer) {
    Lookup lookup;
    if (const auto found = m_lookups.find(answer.requested); found != m_lookups.end()) {
        lookup = std::move(found->second);
        m_lookups.erase(found);
    } else {
        lookup.asked.push_back(answer.requested);
    }

    RefData& data = TheRefData();
    SymbolHandle handle = 0;
    std::string exchange;
    const auto isMixed = [&exchange](const std::string& text) { return Symbology::HasTextBeforeExchange(text, exchange); };
    if (answer.found && answer.official.size() > 2 && answer.official[0] == '=') {
        const std::string internal = answer.official.substr(1);
        handle = data.atoms.Add(internal.c_str());
        exchange = Symbology::ExgCodeToAbbr(Symbology::GetExgCode(internal.c_str()));
        SymbolRecord& record = m_symbols[handle];
        const bool isRenamed = !record.title.empty() && record.title != answer.title;
        record = {handle,
                  answer.key,
                  internal,
                  answer.title,
                  answer.delayMinutes,
                  true,
                  answer.currencyCode,
                  answer.categoryCode,
                  ReadCodes(answer.exchanges),
                  0};
        if (isRenamed) m_session.Host().PostItem(WM_OMBRISKCLIENT_REFRESH, 0, 0); // windows show it in their captions
        if (answer.key & kLocalServiceFlag)
            data.serverKeys.AddZentrikAtom(internal.c_str(), answer.key);
        else
            data.serverKeys.Set(internal.c_str(), answer.key, false);
        data.delays.Set(internal.c_str(), answer.delayMinutes | (answer.key & kLocalServiceFlag), false);
        data.sessionTexts.Set(internal, answer.sessions);
        data.officialSymbols.SetString(answer.requested.c_str(), answer.official.c_str());
        lookup.asked.push_back(Symbology::InternalSymbolToUserSymbol(internal.c_str()));
        for (const std::string& text : lookup.asked)
            if (isMixed(text))
                m_badSymbols[text] = uint32_t(ClockMs());
            else
                data.officialSymbols.SetString(text.c_str(), answer.official.c_str());
    } else {
        for (const std::string& text : lookup.asked) m_badSymbols[text] = uint32_t(ClockMs());
    }
    for (const Waiting& waiting : lookup.waiting) // may start new lookups, and end the operators behind
        if (OperatorMgr* operators = m_session.FindOperatorMgr())
            operators->RekeyOperator(waiting.op, waiting.text.c_str(), isMixed(waiting.text) ? 0 : handle, waiting.delayed);
}

void SymbolBook::ForgetRemoteKeys() {
    for (auto& [handle, record] : m_symbols)
        if (!(record.key & kLocalServiceFlag)) record.key = 0;
    for (auto& [text, lookup] : m_lookups)
        if (!IsLocal(text)) lookup.sent = 0; // its answer is lost
}

void SymbolBook::OnLoggedOn() {
    for (const auto& [handle, record] : m_symbols)
        if (!record.key) StartLookup(Symbology::InternalSymbolToUserSymbol(record.internal.c_str()), false, nullptr);
    for (auto& [text, lookup] : m_lookups)
        if (!lookup.sent) SendLookup(lookup);
}

void SymbolBook::OnTimer(uint32_t clock) {
    if (!Globals().m_bEnableRememberBadSymbols)
        std::erase_if(m_badSymbols,
                      [&](const auto& bad) { return clock - bad.second > uint32_t(Globals().m_nNonexistentSymbolsTimeoutCheckMsec); });
    for (size_t count = m_sent.size(); count > 0 && TickDiff(clock, m_sent.front().clock) > kAskAgainMs; --count, m_sent.pop_front()) {
        const auto found = m_lookups.find(m_sent.front().text);
        if (found == m_lookups.end() || found->second.sent != m_sent.front().clock) continue; // answered, or sent again since
        ForgetEnded(found->second);
        if (found->second.waiting.empty())
            m_lookups.erase(found);
        else
            SendLookup(found->second);
    }
    if (!std::exchange(m_hasUnsent, false)) return;
    for (auto& [text, lookup] : m_lookups) {
        if (lookup.sent) continue;
        ForgetEnded(lookup);
        SendLookup(lookup);
    }
}

// Operators don't take their leave: thousands may end at once, and each would search all lookups.
void SymbolBook::ForgetEnded(Lookup& lookup) const {
    const OperatorMgr* operators = m_session.FindOperatorMgr();
    std::erase_if(lookup.waiting, [&](const Waiting& waiting) { return !operators || !operators->IsOperator(waiting.op); });
}

const SymbolRecord* SymbolBook::Find(SymbolHandle symbol) const {
    const auto found = m_symbols.find(symbol);
    return found == m_symbols.end() ? nullptr : &found->second;
}

bool SymbolBook::GetSymbolText(SymbolHandle symbol, std::string& text, bool mark) const {
    text = symbol ? Symbology::InternalSymbolToUserSymbol(TheRefData().atoms.GetString(symbol)) : "";
    if (text.empty()) return false;
    if (mark) text.insert(0, 1, '=');
    const SymbolRecord* record = Find(symbol);
    if (Globals().m_bEnableAppendSquiggleDToDelayedSymbols && record && record->delayMinutes) text += kDelayedMark;
    return true;
}

bool SymbolBook::GetSymbolTitle(SymbolHandle symbol, std::string& text) const {
    const SymbolRecord* record = Find(symbol);
    if (!record || record->title.empty()) return GetSymbolText(symbol, text, false);
    text = record->title;
    return true;
}

bool SymbolBook::GetSymbolExpr(SymbolHandle symbol, std::string& text, bool regionalPrefix, uint8_t* delayed) const {
    const SymbolRecord* record = Find(symbol);
    if (delayed) *delayed = record && record->delayMinutes;
    if (!GetSymbolText(symbol, text, false)) return false;
    if (!regionalPrefix && text.starts_with("RV:")) text.erase(0, 3);
    return true;
}

uint16_t SymbolBook::GetSessionInfoID(SymbolHandle symbol) {
    const auto found = m_symbols.find(symbol);
    if (found != m_symbols.end() && found->second.sessionId) return found->second.sessionId;
    const char* internal = TheRefData().atoms.GetString(symbol);
    if (!E_ASSERT(symbol && *internal)) return 0;
    SessionStrings& sessions = TheRefData().sessions;
    uint32_t id = sessions.GetSessionId(internal);
    if (found == m_symbols.end()) return uint16_t(id);
    // The symbol's own hours are better than those for everything unknown.
    if (!id || id == sessions.GetBackstopId())
        if (const std::string own = TheRefData().sessionTexts.Get(found->second.internal); !own.empty()) id = sessions.AddSessionText(own);
    if (found->second.delayKnown) found->second.sessionId = uint16_t(id);
    return uint16_t(id);
}

std::string SymbolBook::MapOfficialSymbol(const char* text) const {
    bool delayed = false;
    const std::string symbol = PlainSymbol(text, delayed);
    const char* official = TheRefData().officialSymbols.GetString(symbol.c_str());
    const std::string mapped = official && *official ? Symbology::InternalSymbolToUserSymbol(official + 1) : "";
    return (mapped.empty() ? symbol : mapped) + (delayed ? kDelayedMark : "");
}

std::string SymbolBook::ListOfficialSymbols(const std::string& symbol, ServerKey, bool multiLine) const {
    const MyMapOfficialSymbols& officials = TheRefData().officialSymbols;
    std::string text;
    for (uint32_t i = 1; i < officials.GetCount(); ++i) {
        const char* official = officials.GetStringByNumber(i);
        if (official && *official && official + 1 == symbol)
            text += Format(multiLine ? "      '%s'\r\n" : "'%s',", officials.GetKeyByNumber(i));
    }
    const SymbolRecord* record = Find(TheRefData().atoms.Find(symbol.c_str()));
    return text + Format("%s (%s)", symbol, record && !record->title.empty() ? record->title : "<no title received yet>");
}

void SymbolBook::DumpSessions(std::vector<std::string>& lines) const {
    lines.emplace_back("\n\nSESSIONS OF SYMBOLS\n-------------------\n");
    for (const auto& [handle, record] : m_symbols) lines.push_back(Format("%08X %s %d\n", handle, record.internal, int(record.sessionId)));
}
