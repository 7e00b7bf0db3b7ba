// A forwarding bar set with a symbol and listeners of its own, to whom it passes on the events of the inner set. Owned by a plug-in.
#pragma once
#include "quillmod/bars/BarsetNotifier.h"
#include "quillmod/bars/ForwardingBarSet.h"
#include "quillmod/base/ManagerServices.h"
#include "quillmod/base/SubscriptionOptions.h"
#include "quillmod/plugins/Route.h"

class RelayedBarSet : public ForwardingBarSet, public BarsetNotifier, protected IBarListener {
public:
    RelayedBarSet(ManagerServices& manager, std::string symbol, IBar::EINTERVAL interval, const IBarSubscriptionOptions& options);

    void AddListener(IBarListener* listener) override { BarsetNotifier::AddListener(listener); }
    void RemoveListener(IBarListener* listener) override { BarsetNotifier::RemoveListener(listener); }
    virtual void Close();
    bool IsClosed() const { return m_closed; }

    const char* GetSymbol() const override { return m_symbol.c_str(); }
    IBar::EINTERVAL GetInterval() const override { return m_interval; }
    int IsComplete() const override { return m_error || ForwardingBarSet::IsComplete(); }
    int RequestMoreBars(int count) override;
    void Refresh() override;
    int GetErrorCode() const override { return m_error; }

protected:
    bool SubscribeInner(const std::string& symbol, Route route = Route::Manager);
    virtual void ReleaseInner();
    void Fail(int code) { OnBarError(this, code); }

    void OnBackFill(IBarSet*) override { BNFireOnBarBackFill(this); }
    void OnBackFillComplete(IBarSet*) override;
    void OnCIDApplied(IBarSet*) override { BNFireOnBarCIDApplied(this); }
    void OnCIDPending(IBarSet*) override { BNFireOnCIDPending(this); }
    void OnBarUpdate(IBarSet*, IBar*) override { BNFireOnBarUpdate(this, GetLastBar()); }
    void OnBarError(IBarSet*, int code) override;
    void OnReserved(IBarSet*) override { BNFireOnReserved(this); }
    void OnBeforeShrink(IBarSet*) override { BNFireOnBeforeShrink(this); }
    void OnAfterShrink(IBarSet*) override { BNFireOnAfterShrink(this); }

    ManagerServices& m_manager;
    const std::string m_symbol;
    const IBar::EINTERVAL m_interval;
    BarSubscriptionOptions m_options;

private:
    int m_error = 0;
    bool m_closed = false;
};
