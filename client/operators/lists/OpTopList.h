// The catalogue of hot lists, under the empty name and "TopNList", or the rows of the list of any other name.
#pragma once
#include "client/operators/AttachedSets.h"
#include "client/operators/TopListOperator.h"

#include <memory>
#include <optional>

class TopListStrategy;

class OpTopList : public TopListOperator {
public:
    OpTopList(uint16_t type, SessionServices& session);
    ~OpTopList() override;

    const char* GetClassName() const override { return "OpTopList"; }
    bool Parse(const OpRequest& request) override;
    bool Create() override;
    void OnTimer(uint32_t clock) override;
    void OnFirstFlag(bool) override { Refresh(); }
    void OnSecondFlag(uint8_t lostServices) override;
    int Compare(const Operator& other) const override;
    bool IsRequestPending() const override { return m_refreshTimer.IsActive(); }
    std::string GetTitle() const override;

    bool Attach(TopListSet* set) override;
    void Detach(TopListSet* set) override;
    int GetRowCount() const override;
    const char* GetString(int32_t row, int16_t column) const override;
    int hotlistIndex(const char* title) const override;
    std::pair<int32_t, int32_t> dataAndHotlistIndex(int row) const override;

    // For its strategy
    void Refresh();
    void OnRowsReplaced(std::optional<int64_t> listTime = {});
    void OnRowsLost();

private:
    AttachedSets<TopListSet> m_sets;
    std::optional<int64_t> m_listTime;
    ETimer m_refreshTimer; // runs until an answer comes
    std::unique_ptr<TopListStrategy> m_strategy;
};

std::string CurrentHotListName(const std::string& name); // workspaces still hold the names that lists once had
int64_t PacificToUtc(int64_t reading);                   // by the summer time of the service: from April until late October
