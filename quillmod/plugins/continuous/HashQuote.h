// The quote of "#ES H9": the day of the symbol behind the "#" as it stood at its last settlement.
#pragma once
#include "quillmod/plugins/ForwardingQuote.h"
#include "quillmod/plugins/PluginsOf.h"

#include <optional>

class CHashQuote final : public ForwardingQuote, private IBarListener {
public:
    static bool Serves(std::string_view symbol) { return symbol.size() > 1 && symbol[0] == '#' && symbol[1] != '#'; }
    CHashQuote(ManagerServices& manager, const char* symbol) : ForwardingQuote(manager, symbol) {}

    bool Start();
    void Close() override;

    int GetFieldTypes(EFIELD field) const override;
    int GetBool(EFIELD field) const override;
    int GetRecordId(EFIELD field, CID::Id& out) const override;
    int GetLong(EFIELD field, int32_t& out) const override;
    int GetChar(EFIELD field, char& out) const override;
    int GetString(EFIELD field, char* buffer, int size) const override;
    int GetDouble(EFIELD field, double& out) const override;
    int HasFieldChanged(EFIELD field) const override;

    struct SettlementValues {
        double open = 0, high = 0, low = 0, settlement = 0, volume = 0, openInterest = 0;
    };

private:
    enum class Signal { Unknown, Qualifier, StatusFlag }; // by which the exchange tells a settlement

    void OnInnerUpdate() override;
    void SubscribeDays();
    bool IsSettlementUpdate(const IQuote& quote);

    void OnBackFill(IBarSet*) override {}
    void OnBackFillComplete(IBarSet* days) override;
    void OnCIDApplied(IBarSet* days) override { OnBackFillComplete(days); }
    void OnCIDPending(IBarSet* days) override { OnBackFillComplete(days); }
    void OnBarUpdate(IBarSet*, IBar*) override {}
    void OnBarError(IBarSet*, int code) override { TellError(code); }

    IBarSet* m_days = nullptr; // give the values until a settlement is seen live
    std::optional<SettlementValues> m_settlement;
    Signal m_signal = Signal::Unknown;
    bool m_wasSettled = true; // a quote that is settled from the start brings nothing new
    bool m_sessionSeenOpen = false;
    bool m_tellsBackFill = false;
};

using CHashQuotePlugin = QuotePluginOf<CHashQuote>;
