// Bars and ticks of "ES 1!" and other names that go on from contract to contract, as the data service sees them: those of the contract that
// the symbol's own quote names, for as long as it does.
#pragma once
#include "quillmod/plugins/ForwardingQuote.h"
#include "quillmod/plugins/ForwardingTicSet.h"
#include "quillmod/plugins/PluginsOf.h"
#include "quillmod/plugins/RelayedBarSet.h"
#include "quillmod/plugins/continuous/FollowedContract.h"

#include <utility>

template <class Forwarding> class ForwardsSet : public FollowedContract<Forwarding>, private IQuoteListener {
public:
    using FollowedContract<Forwarding>::FollowedContract;

    bool Start() {
        m_quote = this->m_manager.SubscribeQuote(this->GetSymbol(), this, 1);
        return m_quote;
    }
    void Close() override {
        if (m_quote) this->m_manager.UnsubscribeQuote(std::exchange(m_quote, nullptr), this);
        Forwarding::Close();
    }

private:
    virtual bool IsForwardSymbol(std::string_view symbol) const = 0;
    virtual void TellNewContract() = 0;

    void OnQuoteUpdate(IQuote* quote) override {
        const std::string contract = TextOf(*quote, IQuote::FIELD_SYMBOL);
        if (contract.empty() || contract == this->GetContract()) return;
        const bool hadOne = this->GetInner();
        const bool follows = this->Follow(contract, RouteOf(IsForwardSymbol(contract)));
        if (hadOne) TellNewContract();
        if (!follows) this->Fail(kErrorNoData);
    }
    void OnQuoteError(IQuote*, int code) override { this->Fail(code); }

    IQuote* m_quote = nullptr;
};

class ForwardsBarSet final : public ForwardsSet<RelayedBarSet> {
public:
    static bool Serves(std::string_view symbol, IBar::EINTERVAL interval);
    ForwardsBarSet(ManagerServices& manager, const char* symbol, IBar::EINTERVAL interval, const IBarSubscriptionOptions& options);
    ~ForwardsBarSet() override;

private:
    bool IsForwardSymbol(std::string_view symbol) const override { return Serves(symbol, m_interval); }
    void TellNewContract() override { BNFireOnReserved(this); }
};

class ForwardsTicSet final : public ForwardsSet<ForwardingTicSet> {
public:
    static bool Serves(std::string_view symbol);
    ForwardsTicSet(ManagerServices& manager, const char* symbol, const TicSubscriptionOptions& options);
    ~ForwardsTicSet() override;

private:
    bool IsForwardSymbol(std::string_view symbol) const override { return Serves(symbol); }
    void TellNewContract() override { OnUnderlyingChanged(this); }
    ITicSet* SetToName(ITicSet* set) override { return set; } // hosts read the contract from it
};

class ForwardsBarSetPlugin final : public BarSetPluginOf<ForwardsBarSet> {
public:
    using BarSetPluginOf::BarSetPluginOf;
    int UnsubscribeBars(IBarSet* set, IBarListener* listener) override;
};

class ForwardsTicSetPlugin final : public TicSetPluginOf<ForwardsTicSet> {
public:
    using TicSetPluginOf::TicSetPluginOf;
    int UnsubscribeTics(ITicSet* set, ITicListener* listener) override;
};
