// A session without connections for tests of operators and adapters: symbols, trades and answers come from the test.
#pragma once
#include "ECommon/Globals.h"
#include "client/include/ETrade.h"
#include "client/operators/OperatorMgr.h"
#include "client/operators/SessionServices.h"
#include "client/refdata/RefData.h"
#include "client/refdata/Symbology.h"

#include <functional>
#include <map>
#include <memory>
#include <set>

class ScriptedSession : public SessionServices {
public:
    struct Symbol {
        SymbolHandle handle = 0;
        ServerKey key = 0;
        std::string user, title; // NYSE:XYZ
        std::string sessions = "18010101{62[9:30,16:00,1]}\n";
        uint8_t delayMinutes = 0;
        uint16_t currency = 2;
    };
    struct Request { // what operators asked for, in order
        std::string kind;
        SymbolHandle symbol = 0;
        OpId op = 0;
        HistoryQuery history;
        int value = 0; // chunks, market makers, set type
        std::string text;
    };

    CGlobals globals;
    ETime serverTime = 3234316500u; // 25 December 2005 10:30
    // The switches of the caches are off, so no operator outlives its users.
    std::map<Param, uintptr_t> parameters = {
        {Param::BarCacheSeconds, 60}, {Param::TickCacheSeconds, 60}, {Param::SnapshotCacheSeconds, 15}};
    std::vector<Request> requests;
    std::vector<std::vector<uint8_t>> received;        // packets of adapters
    std::vector<std::pair<uintptr_t, intptr_t>> items; // posted to the host
    int snapshotNotices = 0;
    std::function<void(const Request&)> onRequest; // may answer at once
    std::function<void(std::span<const uint8_t>)> onReceiveLocal;

    Symbol& AddSymbol(const std::string& user, const std::string& title = "") {
        Symbol symbol;
        std::string internal;
        Symbology::UserSymbolToInternalSymbol(user.c_str(), internal);
        symbol.handle = TheRefData().atoms.Add(internal.c_str());
        symbol.key = kLocalServiceFlag | symbol.handle;
        symbol.user = user;
        symbol.title = title.empty() ? user : title;
        return m_symbols[user] = symbol;
    }
    // Answers the lookups that wait for it; without AddSymbol before it "not found".
    void AnswerLookup(const std::string& text) {
        const Symbol* symbol = FindText(text);
        for (OpId op : std::exchange(m_lookups[text], {})) GetOperatorMgr().RekeyOperator(op, text.c_str(), symbol ? symbol->handle : 0, 0);
    }
    // To every operator that subscribed the symbol's live data.
    void SendTrade(SymbolHandle handle, const ETrade& trade, int list = kRealTimeList) {
        const Symbol* symbol = FindHandle(handle);
        if (!symbol) return;
        for (OpId id : std::set<OpId>(m_live[list][symbol->key]))
            if (Operator* op = GetOperatorMgr().LockOperator(id)) op->OnMsgDataRcv(5, &trade, sizeof trade);
    }
    void Step() { GetOperatorMgr().OnTimer(); } // the timer step of each second

    OperatorMgr& GetOperatorMgr() override {
        if (!m_operators) m_operators = std::make_unique<OperatorMgr>(*this);
        return *m_operators;
    }
    uintptr_t GetParam(Param id) override { return parameters[id]; }

    SymbolHandle GetEASymbol(const char* text, uint8_t* delayed, Operator* notify) override {
        if (delayed) *delayed = 0;
        if (const Symbol* symbol = FindText(text)) return symbol->handle;
        if (notify) m_lookups[text].insert(notify->GetId());
        return 0;
    }
    bool GetSymbolText(SymbolHandle handle, std::string& text, bool mark) override {
        const Symbol* symbol = FindHandle(handle);
        text = symbol ? (mark ? "=" : "") + symbol->user : "";
        return symbol != nullptr;
    }
    bool GetSymbolTitle(SymbolHandle handle, std::string& text) override {
        const Symbol* symbol = FindHandle(handle);
        text = symbol ? symbol->title : "";
        return symbol != nullptr;
    }
    bool GetSymbolExpr(SymbolHandle handle, std::string& text, bool, uint8_t* delayed) override {
        if (delayed) *delayed = 0;
        return GetSymbolText(handle, text, false);
    }
    ServerKey GetServerKey(SymbolHandle handle) override { return Value(handle, &Symbol::key); }
    uint8_t GetDelayMinutes(SymbolHandle handle) override { return Value(handle, &Symbol::delayMinutes); }
    uint16_t GetCurrencyCode(SymbolHandle handle) override { return Value(handle, &Symbol::currency); }
    uint16_t GetSessionInfoID(SymbolHandle handle) override {
        const Symbol* symbol = FindHandle(handle);
        return symbol ? uint16_t(TheRefData().sessions.AddSessionText(symbol->sessions)) : uint16_t(0);
    }
    std::vector<uint16_t> GetExchangeList(SymbolHandle) override { return {1, 2}; }
    std::string MapOfficialSymbol(const char* text) override {
        const Symbol* symbol = FindText(text);
        return symbol ? symbol->user : text;
    }

    void AskAnew(SymbolHandle symbol) override { GetOperatorMgr().AskAnew(symbol); }

    bool SubscribeRTMsgs(ServerKey key, const Operator& op, int list) override { return m_live[list][key].insert(op.GetId()).second; }
    bool UnsubscribeRTMsgs(SymbolHandle handle, const Operator& op) override {
        size_t removed = 0;
        for (auto& [list, keys] : m_live) removed += keys[GetServerKey(handle)].erase(op.GetId());
        return removed > 0;
    }
    bool UnsubscribeLevelII(SymbolHandle handle, const Operator& op) override {
        return m_live[kDepthList][GetServerKey(handle)].erase(op.GetId()) > 0;
    }
    bool IsRegistered(SymbolHandle handle, const Operator& op, bool delayed) override {
        return m_live[delayed ? kDelayedList : kRealTimeList][GetServerKey(handle)].contains(op.GetId());
    }
    void ForgetOperator(OpId id) override {
        for (auto& [list, keys] : m_live)
            for (auto& [key, ids] : keys) ids.erase(id);
        for (auto& [text, ids] : m_lookups) ids.erase(id);
    }

    bool RqSnapshot(SymbolHandle symbol, const Operator& op, bool, uint8_t chunks) override {
        return Ask({"snapshot", symbol, op.GetId(), {}, chunks, ""});
    }
    bool RqLevelII(SymbolHandle symbol, const Operator& op, bool makers) override {
        return Ask({"depth", symbol, op.GetId(), {}, makers, ""});
    }
    bool RqDBMsgs(const HistoryQuery& query, const Operator& op) override {
        return Ask({"history", query.symbol, op.GetId(), query, 0, ""});
    }
    bool RqSymbolSet(uint8_t type, const char* argument, const Operator& op) override {
        return Ask({"list", 0, op.GetId(), {}, type, argument});
    }
    void RqMMNames(const Operator& op, std::span<const uint16_t> ids) override { Ask({"names", 0, op.GetId(), {}, int(ids.size()), ""}); }
    EClient* GetDefaultClient() override { return nullptr; }
    using SessionServices::ReceiveLocal;
    void ReceiveLocal(std::span<const uint8_t> packet) override {
        received.emplace_back(packet.begin(), packet.end());
        if (onReceiveLocal) onReceiveLocal(packet);
    }
    TRecordSet* CreateTRecordSetFromExpr(const OpRequest& request, int mode) override {
        return GetOperatorMgr().CreateTRecordSetFromExpr(request, mode);
    }
    SnapshotSet* CreateSnapshotSet(const char* symbol) override { return GetOperatorMgr().CreateSnapshotSet(symbol); }

    ETime GetServerETime() override { return serverTime; }
    bool IsFastNetwork() override { return true; }
    const char* GetCategoryName(uint16_t) override { return "Stock"; }
    const char* GetIndustryName(int) override { return ""; }
    std::string GetIndustryGroupName(int) override { return ""; }
    std::string GetExchangeText(uint16_t code, SymbolHandle) override { return Symbology::ExgCodeToAbbr(code); }
    std::string GetMarketMakerName(uint16_t id) override { return id < m_makers.size() ? m_makers[id] : ""; }
    uint16_t GetMarketMakerId(const char* name) override {
        for (size_t i = 1; i < m_makers.size(); ++i)
            if (m_makers[i] == name) return uint16_t(i);
        m_makers.emplace_back(name);
        return uint16_t(m_makers.size() - 1);
    }
    void PostSnapshotsChanged() override { ++snapshotNotices; }
    void PostItem(uintptr_t code, intptr_t data) override { items.emplace_back(code, data); }
    void PostText(const std::string&, uintptr_t) override {}
    void PostDiagnosticText(const std::string&, uintptr_t) override {}
    void RunOnGuiThread(std::function<void()> work) override { work(); }

private:
    bool Ask(Request request) {
        requests.push_back(request);
        if (onRequest) onRequest(request);
        return true;
    }
    const Symbol* FindText(const std::string& text) const { // with or without its exchange
        for (const auto& [user, symbol] : m_symbols)
            if (user == text || user.substr(user.find(':') + 1) == text) return &symbol;
        return nullptr;
    }
    const Symbol* FindHandle(SymbolHandle handle) const {
        for (const auto& [user, symbol] : m_symbols)
            if (handle && symbol.handle == handle) return &symbol;
        return nullptr;
    }
    template <class T> T Value(SymbolHandle handle, T Symbol::*member) const {
        const Symbol* symbol = FindHandle(handle);
        return symbol ? symbol->*member : T();
    }

    std::map<std::string, Symbol> m_symbols;
    std::map<std::string, std::set<OpId>> m_lookups;
    std::map<int, std::map<ServerKey, std::set<OpId>>> m_live;
    std::vector<std::string> m_makers = {""};
    std::unique_ptr<OperatorMgr> m_operators; // goes first: operators leave the lists above
};
