// What operators and adapters ask of the session. KwoMain answers it; tests script it and need no connection.
#pragma once
#include "ECommon/ETime.h"
#include "client/include/Ids.h"
#include "client/include/Param.h"

#include <functional>
#include <span>
#include <string>
#include <vector>

class EClient;
class Operator;
class OperatorMgr;
class OpRequest;
class SnapshotSet;
class TRecordSet;
struct BASFilter;

enum NotificationList { kRealTimeList = 0, kDelayedList = 1, kDepthList = 2 };

struct HistoryQuery { // of RqDBMsgs
    uint8_t kind = 0; // EdbType
    SymbolHandle symbol = 0;
    ETime from, to;       // to 0: until now, with updates
    uint16_t minutes = 0; // 0: ticks and daily bars
    bool delayed = false;
    const BASFilter* filter = nullptr;
    bool forward = false;
    bool range = false; // `from` is meant as a time
    bool updates = false;
};

class SessionServices {
public:
    virtual ~SessionServices() = default;
    virtual OperatorMgr& GetOperatorMgr() = 0;
    virtual uintptr_t GetParam(Param id) = 0;

    // Symbols. An unknown one answers 0 and is looked up; `notify` then gets its OnSymbolNotif.
    virtual SymbolHandle GetEASymbol(const char* text, uint8_t* delayed, Operator* notify) = 0;
    virtual bool GetSymbolText(SymbolHandle symbol, std::string& text, bool mark = false) = 0;
    virtual bool GetSymbolTitle(SymbolHandle symbol, std::string& text) = 0;
    virtual bool GetSymbolExpr(SymbolHandle symbol, std::string& text, bool regionalPrefix, uint8_t* delayed = nullptr) = 0;
    virtual ServerKey GetServerKey(SymbolHandle symbol) = 0;
    virtual uint8_t GetDelayMinutes(SymbolHandle symbol) = 0;
    virtual uint16_t GetCurrencyCode(SymbolHandle symbol) = 0;  // 1 none, 2 $US, 3 $CD, 4 EUR, 5 $MX, 6 GBP, 7 JPY, 0 unknown
    virtual uint16_t GetSessionInfoID(SymbolHandle symbol) = 0; // number of its trading hours' text; 0: not known
    virtual std::vector<uint16_t> GetExchangeList(SymbolHandle symbol) = 0;
    virtual std::string MapOfficialSymbol(const char* text) = 0; // to the user form
    virtual void AskAnew(SymbolHandle symbol) = 0;               // it names another option than before: for its title and its past

    // Live data by the key of a symbol. An operator leaves all lists and lookups when it is freed.
    virtual bool SubscribeRTMsgs(ServerKey key, const Operator& op, int list) = 0;
    virtual bool UnsubscribeRTMsgs(SymbolHandle symbol, const Operator& op) = 0;
    virtual bool UnsubscribeLevelII(SymbolHandle symbol, const Operator& op) = 0;
    virtual bool IsRegistered(SymbolHandle symbol, const Operator& op, bool delayed) = 0;
    virtual void ForgetOperator(OpId id) = 0;

    // Requests. True: accepted, though perhaps not sent yet; false: the service is not logged on.
    virtual bool RqSnapshot(SymbolHandle symbol, const Operator& op, bool delayed, uint8_t chunks) = 0;
    virtual bool RqLevelII(SymbolHandle symbol, const Operator& op, bool marketMakers) = 0;
    virtual bool RqDBMsgs(const HistoryQuery& query, const Operator& op) = 0;
    virtual bool RqSymbolSet(uint8_t setType, const char* argument, const Operator& op) = 0;
    virtual void RqMMNames(const Operator& op, std::span<const uint16_t> ids) = 0;
    virtual EClient* GetDefaultClient() = 0;                        // null without a connection
    virtual void ReceiveLocal(std::span<const uint8_t> packet) = 0; // an adapter's answer, as if the local server sent it
    template <class M> void ReceiveLocal(const M& message) { ReceiveLocal(std::span<const uint8_t>(message.Bytes())); }

    // Inputs of operators. The caller owns the set; null when refused.
    virtual TRecordSet* CreateTRecordSetFromExpr(const OpRequest& request, int mode) = 0;
    virtual SnapshotSet* CreateSnapshotSet(const char* symbol) = 0;

    // Times and names
    virtual ETime GetServerETime() = 0;
    virtual bool IsFastNetwork() = 0;
    virtual const char* GetCategoryName(uint16_t code) = 0;
    virtual const char* GetIndustryName(int code) = 0;
    virtual std::string GetIndustryGroupName(int number) = 0; // "" beyond the last
    virtual std::string GetExchangeText(uint16_t code, SymbolHandle symbol) = 0;
    virtual std::string GetMarketMakerName(uint16_t id) = 0; // "" while unknown
    virtual uint16_t GetMarketMakerId(const char* name) = 0; // made when new

    // To the host
    virtual void PostSnapshotsChanged() = 0;                             // it then runs kInvokeSnapshots
    virtual void PostItem(uintptr_t code, intptr_t data) = 0;            // message 18050; comes back through HostRecords' ClientItem
    virtual void PostText(const std::string& text, uintptr_t value) = 0; // from any thread, like the next
    virtual void PostDiagnosticText(const std::string& text, uintptr_t value) = 0;
    virtual void RunOnGuiThread(std::function<void()> work) = 0; // from any thread
};
