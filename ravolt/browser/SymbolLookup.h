// Asks the data service how it names a symbol, without blocking. Owned by a browser window; only the newest question is answered.
#pragma once
#include "platform/core/include/Types.h"

#include <functional>
#include <string>

class SnapshotSet;

class SymbolLookup {
public:
    struct Answer {
        std::string name; // empty: the service has none for it
        bool isUnknown;
    };
    using Taker = std::function<void(const Answer& answer)>;

    SymbolLookup() = default;
    ~SymbolLookup() { Cancel(); }
    SymbolLookup(const SymbolLookup&) = delete;
    SymbolLookup& operator=(const SymbolLookup&) = delete;

    // `take` may be called at once. With `renewMs`, a question that is open for that long is asked anew.
    void Ask(const std::string& symbol, UINT renewMs, Taker take);
    void Cancel();

private:
    void Request();
    void Poll();
    void DeleteSet();

    std::string m_symbol;
    Taker m_take;
    SnapshotSet* m_set = nullptr;
    UINT m_timer = 0, m_renewMs = 0;
    uint64_t m_askedTick = 0;
};
