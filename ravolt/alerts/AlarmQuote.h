// The quote of one symbol, as alerts need it: a snapshot set that lives as long as this object.
#pragma once
#include "client/include/SnapshotSet.h"

#include <functional>
#include <optional>
#include <string>

class AlarmQuote : private ISSSetSink {
public:
    explicit AlarmQuote(const std::string& symbol, std::function<void()> changed = {}); // `changed` may delete this object
    ~AlarmQuote() override;
    AlarmQuote(const AlarmQuote&) = delete;
    AlarmQuote& operator=(const AlarmQuote&) = delete;

    SnapshotSet* Set() const { return m_set; } // null when the client library gave none; the rest is for a quote that has one
    bool IsKnown() const;
    bool IsNotFound() const;
    std::string Expression() const;
    std::string Title() const;
    std::optional<double> Present(int16_t field) const; // from which the next one comes: between two sessions no volume
    std::optional<double> Shown(int16_t field) const;   // in the windows

private:
    std::optional<double> NewestPrice() const;
    void OnUpdate(SnapshotSet*, uint8_t, const uint8_t*) override;

    SnapshotSet* const m_set;
    const std::function<void()> m_changed;
};
