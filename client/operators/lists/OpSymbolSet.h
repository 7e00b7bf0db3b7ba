// A list of symbols: option chains, futures and optionable stocks from the data servers; sectors and industries from the content server.
#pragma once
#include "client/operators/AttachedSets.h"
#include "client/operators/SymbolSetOperator.h"
#include "client/web/SectorIndustryListRequester.h"

#include <deque>
#include <optional>
#include <unordered_set>

class OpSymbolSet : public SymbolSetOperator, private ISectorIndustryListListener {
public:
    using SymbolSetOperator::SymbolSetOperator;
    ~OpSymbolSet() override;

    const char* GetClassName() const override { return "OpSymbolSet"; }
    bool Parse(const OpRequest& request) override;
    bool Create() override;
    bool OnMsgDataRcv(uint8_t type, const void* data, uint32_t length) override;
    bool OnSymbolNotif(const char* lookup, SymbolHandle symbol, uint8_t delayed) override;
    void OnFirstFlag(bool loggedOn) override;
    void OnSecondFlag(uint8_t lostServices) override;
    void OnTimer(uint32_t clock) override { ExpireOnTimer(*this, m_deleteTimer, clock); }
    int Compare(const Operator& other) const override;
    bool IsRequestPending() const override { return m_pending; }
    std::string GetTitle() const override;
    std::string GetExpr(bool) const override { return m_request.GetSymbol(); }

    bool Attach(SymbolSet* set) override;
    void Detach(SymbolSet* set) override;
    void Start() override;
    uint32_t GetNSymbols() const override { return uint32_t(m_records.size()); }
    const char* GetString(int32_t record, int16_t field) override;

private:
    struct Record {
        std::string symbol;
        std::string text; // looked up when somebody reads it
    };
    void Request();
    bool CreateIndustryGroup(const std::string& argument);
    void onSymbols(const std::vector<std::string>& symbols) override;
    void onRequestFinished(const std::string&) override { Complete(); }
    void Complete();
    bool IsWorthKeeping() const;
    void Notify(int code, int32_t a, int32_t b);

    AttachedSets<SymbolSet> m_sets;
    std::deque<Record> m_records; // whose texts stay where they are
    uint8_t m_kind = 0;           // SymbolSetType
    bool m_pending = false, m_complete = false;
    bool m_unanswered = false;                                 // as it was when the connection was lost
    std::optional<std::unordered_set<std::string>> m_repeated; // what had come before the list was asked for again
};
