// Owns one set of the client library: a hot list, or the master list with their names.
#pragma once
#include "client/include/TopListSet.h"

#include <functional>
#include <string>

class TopList final : private ITLSetSink {
public:
    explicit TopList(std::function<void()> onChange = {}) : m_onChange(std::move(onChange)) {}
    ~TopList() { Close(); }
    TopList(const TopList&) = delete;
    TopList& operator=(const TopList&) = delete;

    bool Open(const std::string& name); // false before the first connection
    void Close();
    bool IsOpen() const { return m_set != nullptr; }
    bool IsRequesting() const { return !m_set || m_set->IsRequestPending(); }

    int Count() const { return m_set ? m_set->GetNRecs() : 0; }
    std::string Text(int row, int16_t column = TopListSet::kSymbol) const; // "" for what isn't there
    std::string Title() const;

private:
    void OnChange(TopListSet*, int, int32_t, int32_t) override;

    std::function<void()> m_onChange;
    TopListSet* m_set = nullptr;
};
