// A list of symbols: an option chain, the members of a sector or industry, an industry group.
#pragma once
#include "client/include/Ids.h"

class SymbolSet;
class SymbolSetOperator;

struct ISymbolSetSink { // code 1: symbols a to b were added; 2: the text of symbol a changed; 3: the list is complete
    virtual void OnChange(SymbolSet* set, int code, int32_t a, int32_t b) = 0;

protected:
    ~ISymbolSetSink() = default;
};

class SymbolSet {
public:
    void SetSink(ISymbolSetSink* sink) { m_sink = sink; }
    ISymbolSetSink* GetSink() const { return m_sink; }
    bool Init();
    void EnterRead() const;
    void LeaveRead() const;
    uint32_t GetNSymbols() const; // sector and industry lists can be read without Init
    int GetNFields() const { return 2; }
    const char* GetString(int32_t record, int16_t field) const;
    bool GetTitle(char* buffer, int size) const;
    bool GetExpr(char* buffer, int size, bool flag, uint32_t* out) const;
    bool IsRequestPending() const;

    // For operators; hosts use CreateSymbolSet and DeleteSymbolSet.
    explicit SymbolSet(SymbolSetOperator* source);
    ~SymbolSet();
    SymbolSet(const SymbolSet&) = delete;
    SymbolSet& operator=(const SymbolSet&) = delete;
    void Notify(int code, int32_t a, int32_t b) {
        if (m_sink && m_started) m_sink->OnChange(this, code, a, b);
    }
    void OperatorGone() { m_operator = nullptr; }

private:
    ISymbolSetSink* m_sink = nullptr;
    SymbolSetOperator* m_operator;
    bool m_started = false;
};
