// Asks the quote feed once for a contract of a continuous symbol, to learn how the service writes contract codes.
#pragma once
#include "quillmod/base/ManagerServices.h"

class ContractProbe final : private IQuoteListener {
public:
    class Owner { // hears one of the two, never inside Start
    public:
        virtual void OnContractProbe(const std::string& contract) = 0;
        virtual void OnProbeError(int code) = 0;

    protected:
        ~Owner() = default;
    };

    ContractProbe(ManagerServices& manager, Owner& owner) : m_manager(manager), m_owner(owner) {}
    ContractProbe(const ContractProbe&) = delete;
    ContractProbe& operator=(const ContractProbe&) = delete;

    bool Start(const std::string& symbol); // false without a quote feed
    void Stop();

private:
    void OnQuoteUpdate(IQuote* quote) override;
    void OnQuoteError(IQuote* quote, int code) override;

    ManagerServices& m_manager;
    Owner& m_owner;
    IQuote* m_quote = nullptr;
};
