// The data servers' clock, estimated from the computer's between the updates of "$TIME".
#pragma once
#include "quillmod/include/IQuote.h"

#include <atomic>

class CInternalManager;

class ZtTime : public IQuoteListener {
public:
    ~ZtTime() = default;
    void Attach(CInternalManager* manager) { m_manager = manager; }
    void Detach();
    void SetEnabled(int on);
    void Subscribe();
    void Unsubscribe();
    int32_t GetServerTime() const;
    void OnQuoteUpdate(IQuote* quote) override;

private:
    IQuote* m_quote = nullptr;
    CInternalManager* m_manager = nullptr;
    std::atomic<int32_t> m_ahead = 0; // seconds that the servers' clock is ahead of the computer's
    bool m_synchronised = false;
    int m_enabled = 1;
};
