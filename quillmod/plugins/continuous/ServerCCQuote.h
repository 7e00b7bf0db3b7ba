// The quote of "%ES;5e": that of the contract which the data service names, asked for again when the symbol's roll point has passed.
#pragma once
#include "quillmod/plugins/ForwardingQuote.h"
#include "quillmod/plugins/PluginsOf.h"
#include "quillmod/plugins/continuous/FollowedContract.h"
#include "quillmod/quotes/ChainRequests.h"

struct ServerRollRule {
    enum class Before { Expiration, ExpirationMonth };
    Before before = Before::Expiration;
    int days = 0;

    static ServerRollRule Of(std::string_view symbol); // "5e", "2m" behind a ";"
    int64_t RollTime(int32_t expiration, int32_t zoneMinutes) const;
};

class CServerCCQuote final : public FollowedContract<ForwardingQuote>,
                             private ISyntheticSymbolTranslationListener,
                             private IStatusListener {
public:
    static bool Serves(std::string_view symbol) { return symbol.starts_with('%'); }
    CServerCCQuote(ManagerServices& manager, const char* symbol) : FollowedContract(manager, symbol) {}

    bool Start();
    void Close() override;

private:
    void RequestTranslation();
    void OnSymbolTranslated(const char* symbol, const char* translation) override;
    void OnInnerUpdate() override;
    void OnRollTime();
    void TakeExpiration(int32_t expiration);
    void CheckRollAt(int64_t time);

    void OnFeedConnected(IFeed* feed, int) override;
    void OnFeedRetry(IFeed*, int) override {}
    void OnFeedDisconnected(IFeed*, int) override {}

    bool m_asking = false;
    int32_t m_expiration = 0;
    int64_t m_rollCheck = 0;                                       // after it the service is asked again; 0: never
    OneShotTimer m_rollTimer{m_manager, [this] { OnRollTime(); }}; // an expired contract sends nothing
};

using CServerCCQuotePlugin = QuotePluginOf<CServerCCQuote>;
