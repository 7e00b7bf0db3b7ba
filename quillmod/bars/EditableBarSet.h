// Lays the bars that the user has edited over a series, and passes its events on in its own name.
#pragma once
#include "quillmod/bars/BarsetNotifier.h"
#include "quillmod/bars/ForwardingBarSet.h"
#include "quillmod/base/ManagerServices.h"

class EditableBarSet : public ForwardingBarSet, public IBarListener, public BarsetNotifier, public ILiveSet {
public:
    EditableBarSet(ManagerServices& manager, IBarListener* firstListener, IBarEditContainer* container);
    ~EditableBarSet() override; // with the inner set, when it still has one
    void Close() override;

    void SetInnerSet(IBarSet* inner); // owned from now on; its thread model becomes this set's
    IBarSet* Detach();                // leaves the inner set's listeners and gives it back

    IBar* GetBar(int index) const override;
    IBar* GetLastBar() const override { return GetBar(GetCount() - 1); }
    void AddListener(IBarListener* listener) override { BarsetNotifier::AddListener(listener); }
    void RemoveListener(IBarListener* listener) override { BarsetNotifier::RemoveListener(listener); }

    void OnBackFill(IBarSet*) override { BNFireOnBarBackFill(this); }
    void OnBackFillComplete(IBarSet*) override { BNFireOnBarBackFillComplete(this); }
    void OnCIDApplied(IBarSet*) override { BNFireOnBarCIDApplied(this); }
    void OnCIDPending(IBarSet*) override { BNFireOnCIDPending(this); }
    void OnBarUpdate(IBarSet*, IBar*) override { BNFireOnBarUpdate(this, GetLastBar()); }
    void OnBarError(IBarSet*, int code) override { BNFireOnBarError(this, code); }
    void OnReserved(IBarSet*) override { BNFireOnReserved(this); }
    void OnBeforeShrink(IBarSet*) override { BNFireOnBeforeShrink(this); }
    void OnAfterShrink(IBarSet*) override { BNFireOnAfterShrink(this); }

private:
    ManagerServices& m_manager;
    IBarEditContainer* m_container;
};
