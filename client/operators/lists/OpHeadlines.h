// Passes the session's headline messages on to the sets of one symbol. It keeps no records, and lasts until the manager ends it.
#pragma once
#include "client/include/HeadlineSet.h"
#include "client/operators/AttachedSets.h"

#include <mutex>

// How a cache of headlines tells their numbers, from any thread.
class NewsCacheClient {
public:
    virtual void OnNewHeadline(uint32_t /*number*/) {}
    virtual void OnEarlierHeadline(uint32_t /*number*/) {}

protected:
    ~NewsCacheClient() = default;
};

class OpHeadlines : public Operator, public NewsCacheClient {
public:
    OpHeadlines(uint16_t type, SessionServices& session);
    ~OpHeadlines() override;

    const char* GetClassName() const override { return "OpHeadlines"; }
    void Dump(std::string& text) const override;
    bool Parse(const OpRequest& request) override;
    int Compare(const Operator& other) const override;
    std::string GetTitle() const override { return GetClassName(); }
    bool OnMsgDataRcv(uint8_t type, const void* data, uint32_t length) override;

    void AttachHeadlineSet(HeadlineSet* set) { m_sets.Add(set); }
    bool DetachHeadlineSet(HeadlineSet* set); // false: it was none of ours

    void OnNewHeadline(uint32_t number) override;
    void OnEarlierHeadline(uint32_t number) override;

private:
    AttachedSets<HeadlineSet> m_sets;
    mutable std::mutex m_numbersLock;
    std::vector<uint32_t> m_newNumbers, m_earlierNumbers;
};
