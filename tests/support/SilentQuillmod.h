// A data manager that knows nothing and answers nothing. Tests derive theirs from it and say only what they need.
#pragma once
#include "quillmod/include/Quillmod.h"

class SilentQuillmod : public Quillmod {
public:
    tolbrin::Handle GetFeedHandle(int) override { return {}; }
    void StartWithConnectionProvider(IConnectionProvider*) override {}
    void StopConnectionProvider() override {}
    int DispatchFeedMessage(int, int, int, const char*, int, const void*, int) override { return 0; }
    void SetIntSetting(int, int32_t) override {}
    void SetStringSetting(int, const char*) override {}
    bool GetIntSetting(int, int32_t* out) override { return *out = 0, false; }
    bool GetStringSetting(int, char*, int) override { return false; }

    void AddQuotePlugin(IQuotePlugin*) override {}
    void RemoveQuotePlugin(IQuotePlugin*) override {}
    IQuotePlugin* FindQuotePlugin(const char*) override { return nullptr; }
    void AddBarSetPlugin(IBarSetPlugin*) override {}
    void RemoveBarSetPlugin(IBarSetPlugin*) override {}
    IBarSetPlugin* CreateCompressionBarSetPlugin(IBarSetPlugin*, int) override { return nullptr; }
    void DestroyBarSetPlugin(IBarSetPlugin*) override {}
    IBarSetPlugin* FindBarSetPlugin(const char*, IBar::EINTERVAL) override { return nullptr; }
    void SetBarEditContainer(IBarEditContainer*) override {}
    void AddTicSetPlugin(ITicSetPlugin*) override {}
    void RemoveTicSetPlugin(ITicSetPlugin*) override {}
    ITicSetPlugin* FindTicSetPlugin(const char*) override { return nullptr; }

    void Start(const char*, const char*, int, int) override {}
    void Stop() override {}
    int32_t GetServerTime() override { return 0; }

    void GetQualifierShortText(const char*, const char*, const char*, char*, int) override {}
    void GetQualifierLongText(const char*, const char*, const char*, char*, int) override {}
    void GetSecurityStatusShortText(const char*, const char*, const char*, char*, int) override {}
    void GetSecurityStatusLongText(const char*, const char*, const char*, char*, int) override {}
    IMarketInfo* GetMarketInfo() override { return nullptr; }
    void NoOperation() override {}

    void AddGlobalQuoteListener(IQuoteListener*) override {}
    void RemoveGlobalQuoteListener(IQuoteListener*) override {}
    void AddStatusListener(IStatusListener*, bool) override {}
    void RemoveStatusListener(IStatusListener*) override {}
    void SetUnrequestedQuoteHandler(IUnrequestedQuoteHandler*) override {}
    void ClearUnrequestedQuoteHandler() override {}
    void SetPingHandler(IPingHandler*) override {}
    void ClearPingHandler() override {}
    void SendDataManagerAction(const char*) override {}

    bool IsSymbolServed(const char*) override { return false; }
    IQuote* SubscribeQuote(const char*, IQuoteListener*, int) override { return nullptr; }
    IQuote* SnapQuote(const char*, IQuoteListener*, int) override { return nullptr; }
    void UnsubscribeQuote(const char*, IQuoteListener*) override {}
    void UnsubscribeQuote(IQuote*, IQuoteListener*) override {}
    IMarketDepth* SubscribeMarketDepth(const char*, IMarketDepthListener*, DEPTHTYPE) override { return nullptr; }
    void UnsubscribeMarketDepth(IMarketDepth*, IMarketDepthListener*) override {}

    IBarSet* SubscribeBars(const char*, IBar::EINTERVAL, IBarListener*, IBarSubscriptionOptions*) override { return nullptr; }
    IBarSet* SubscribeBars(const char*, IBar::EINTERVAL, int32_t, int, int, int, int, int, int, int, IBarListener*) override {
        return nullptr;
    }
    void UnsubscribeBars(IBarSet*, IBarListener*) override {}
    IBarSubscriptionOptions* CreateBarSubscriptionOptions() override { return nullptr; }
    void DestroyBarSubscriptionOptions(IBarSubscriptionOptions*) override {}
    IChain* RequestOptionChain(const char*, int, IChainListener*, int) override { return nullptr; }
    void ReleaseOptionChain(IChain*, IChainListener*) override {}
    ITicSet* SubscribeTics(const char*, ITicListener*, ITicSubscriptionOptions*) override { return nullptr; }
    ITicSet* SubscribeTics(const char*, int32_t, int32_t, int, int, int, ITicListener*) override { return nullptr; }
    void UnsubscribeTics(ITicSet*, ITicListener*) override {}
    ITicSubscriptionOptions* CreateTicSubscriptionOptions() override { return nullptr; }
    void DestroyTicSubscriptionOptions(ITicSubscriptionOptions*) override {}

    INewsServices* GetNewsServices() override { return nullptr; }
    INewsCategories* GetNewsCategories() override { return nullptr; }
    INewsStory* CreateNewsStory(const char*, INewsStoryListener*) override { return nullptr; }
    INewsStory* RequestNewsStory(uint16_t, uint32_t, INewsStoryListener*) override { return nullptr; }
    void ReleaseNewsStory(INewsStory*, INewsStoryListener*) override {}
    INews* RequestNewsHeadlines(INewsListener*) override { return nullptr; }
    INews* RequestNewsHeadlines(const char*, const char*, int, int, int, int, INewsListener*) override { return nullptr; }
    INews* RequestNewsHeadlines(const char*, int, int, int, int, INewsListener*) override { return nullptr; }
    INews* RequestNewsHeadlinesByCategory(const char*, const char*, int, int, int, int, INewsListener*) override { return nullptr; }
    INews* RequestNewsHeadlines(const char*, const char*, const char*, int, int, int, int, int, int, INewsListener*) override {
        return nullptr;
    }
    INews* RequestNewsHeadlines(const char*, const char*, int, int, const char*, const char*, const char*, int, int, int, int,
                                INewsListener*) override {
        return nullptr;
    }
    void ReleaseNewsHeadlines(INews*, INewsListener*) override {}

    void FormatTime(int32_t, const char*, const char*, char*, int) override {}
    void FlushBarSetCache() override {}
    void AddPumpListener(IPumpListener*) override {}
    void RemovePumpListener(IPumpListener*) override {}
    void SuspendTimerPump(bool) override {}
};
