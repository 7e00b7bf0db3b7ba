// The catalogue of hot lists or the rows of one of them.
#pragma once
#include "client/include/Ids.h"

#include <utility>

class TopListOperator;
class TopListSet;

struct ITLSetSink { // code 1: the rows were replaced
    virtual void OnChange(TopListSet* set, int code, int32_t first, int32_t last) = 0;

protected:
    ~ITLSetSink() = default;
};

class TopListSet {
public:
    enum Column : int16_t { kSymbol, kValue, kTitle }; // the catalogue has only the first, with the names of the lists
    static constexpr char kMasterList[] = "TopNList";  // names the catalogue, as the empty name does
    static constexpr int kNoList = -1;

    void SetSink(ITLSetSink* sink) { m_sink = sink; }
    ITLSetSink* GetSink() const { return m_sink; }
    bool Init();
    void EnterRead() const;
    void LeaveRead() const;
    int GetNRecs() const;
    const char* GetString(int32_t row, int16_t column) const;
    bool GetTitle(char* buffer, int size) const;
    bool IsRequestPending() const;
    int hotlistIndex(const char* title) const;
    std::pair<int32_t, int32_t> dataAndHotlistIndex(int row) const; // data set and hot list of a row of the catalogue

    // For operators; hosts use CreateTopListSet and DeleteTopListSet.
    explicit TopListSet(TopListOperator* source);
    ~TopListSet();
    TopListSet(const TopListSet&) = delete;
    TopListSet& operator=(const TopListSet&) = delete;
    void Notify(int code, int32_t first, int32_t last) {
        if (m_sink && m_started) m_sink->OnChange(this, code, first, last);
    }
    void OperatorGone() { m_operator = nullptr; }

private:
    ITLSetSink* m_sink = nullptr;
    TopListOperator* m_operator;
    bool m_started = false;
};
