// Bars and ticks of an option whose history the data service keeps under another name. Shared by equal subscriptions.
#pragma once
#include "quillmod/plugins/ForwardingTicSet.h"
#include "quillmod/plugins/PluginsOf.h"
#include "quillmod/plugins/RelayedBarSet.h"
#include "quillmod/plugins/options/StockOptionNameConverter.h"

class StockOptionBarSet final : public RelayedBarSet, private IStockOptionNameConverterListener {
public:
    static bool Serves(std::string_view symbol, IBar::EINTERVAL interval);
    static std::string Key(std::string_view symbol, IBar::EINTERVAL interval, const IBarSubscriptionOptions& options);
    StockOptionBarSet(ManagerServices& manager, const char* symbol, IBar::EINTERVAL interval, const IBarSubscriptionOptions& options);
    ~StockOptionBarSet() override;

    void AddListener(IBarListener* listener) override;
    void RemoveListener(IBarListener* listener) override;
    bool Start();
    void Close() override;

private:
    void OnNameConverted(const std::string& name) override;
    void OnBackFill(IBarSet* inner) override;
    void OnBackFillComplete(IBarSet* inner) override;
    void OnBarError(IBarSet* inner, int code) override;

    StockOptionNameConverter m_converter{m_manager, *this};
};

class StockOptionTicSet final : public ForwardingTicSet, private IStockOptionNameConverterListener {
public:
    static bool Serves(std::string_view symbol);
    static std::string Key(std::string_view symbol, const TicSubscriptionOptions& options);
    StockOptionTicSet(ManagerServices& manager, const char* symbol, const TicSubscriptionOptions& options);
    ~StockOptionTicSet() override;

    void AddListener(ITicListener* listener); // who joins a filled or failed set is told so at the next pump
    void RemoveListener(ITicListener* listener);
    bool Start();
    void Close() override;

private:
    void OnNameConverted(const std::string& name) override;
    void OnTicBackFill(ITicSet* inner) override;
    void OnTicBackFillComplete(ITicSet* inner) override;
    void OnTicError(ITicSet* inner, int code) override;
    void TellLateListeners();

    StockOptionNameConverter m_converter{m_manager, *this};
    std::vector<ITicListener*> m_lateListeners;
    OneShotTimer m_nextPump{m_manager, [this] { TellLateListeners(); }};
};

using StockOptionBarSetPlugin = BarSetPluginOf<StockOptionBarSet>;
using StockOptionTicSetPlugin = TicSetPluginOf<StockOptionTicSet>;
