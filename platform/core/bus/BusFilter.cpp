#include "platform/core/include/BusFilter.h"

#include "platform/core/include/Messages.h"

#include <algorithm>
#include <mutex>

namespace {

constexpr UINT kOfPlainNumbers[] = {WM_NULL,       WM_CLOSE,          WM_QUERYENDSESSION, WM_QUIT,    WM_ENDSESSION, WM_COMMAND,
                                    WM_SYSCOMMAND, WM_SYSCOLORCHANGE, WM_DISPLAYCHANGE,   WM_KEYDOWN, WM_KEYUP,      WM_CHAR};

struct Choice {
    std::mutex lock;
    std::vector<UINT> taken;
};
Choice& Own() {
    static Choice& choice = *new Choice; // the bus is heard until the program has ended
    return choice;
}

bool Has(const auto& messages, UINT message) { return std::ranges::find(messages, message) != std::ranges::end(messages); }

} // namespace

void TakeFromBus(std::vector<UINT> ownMessages) {
    const std::lock_guard guard(Own().lock);
    Own().taken = std::move(ownMessages);
}

bool IsTakenFromBus(UINT message) {
    if (message < WM_USER) return Has(kOfPlainNumbers, message);
    const std::lock_guard guard(Own().lock);
    return Has(Own().taken, message);
}
