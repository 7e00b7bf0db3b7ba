#include "ravolt/browser/SymbolLookup.h"

#include "client/include/ArkwellClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/MsgWnd.h"

static constexpr UINT kPollMs = 50; // the user waits for the page
static constexpr size_t kLongestName = 255;

void SymbolLookup::Ask(const std::string& symbol, UINT renewMs, Taker take) {
    Cancel();
    m_symbol = symbol;
    m_renewMs = renewMs;
    m_take = std::move(take);
    m_timer = SetThreadTimer(kPollMs, [this] { Poll(); });
    Request();
    Poll();
}

void SymbolLookup::Cancel() {
    if (m_timer) KillThreadTimer(std::exchange(m_timer, 0));
    DeleteSet();
}

void SymbolLookup::Request() {
    DeleteSet();
    m_set = pArkwellClient ? pArkwellClient->CreateSnapshotSet(m_symbol.c_str()) : nullptr;
    if (m_set) m_set->Init();
    m_askedTick = TickCount64();
}

void SymbolLookup::Poll() {
    if (m_set && m_set->IsRequestPending()) {
        if (m_renewMs && TickCount64() - m_askedTick >= m_renewMs) Request();
        return;
    }
    constexpr uint64_t kExchangeWaitMs = 1000; // it can come a moment after the quote, and belongs to the name
    if (m_set && m_set->GetSymbolStatus() != SymbolStatus::NotFound && !m_set->GetEaServerSymbol()
        && TickCount64() - m_askedTick < kExchangeWaitMs)
        return;
    char name[kLongestName + 1] = "";
    const bool isUnknown = m_set && m_set->GetSymbolStatus() == SymbolStatus::NotFound;
    if (m_set) {
        m_set->EnterRead();
        if (!m_set->GetExpr(name, sizeof name, false, nullptr)) *name = 0;
        m_set->LeaveRead();
    }
    Cancel();
    std::exchange(m_take, {})({name, isUnknown});
}

void SymbolLookup::DeleteSet() {
    if (m_set && pArkwellClient) pArkwellClient->DeleteSnapshotSet(m_set);
    m_set = nullptr;
}
