// A study that holds any number of instances, such as all moving averages of a pane. Each can be selected, hidden and removed.
#pragma once
#include "ravolt/studies/CurveStudy.h"
#include "ravolt/studies/StudyListDialog.h"

class ListStudy : public CurveStudy {
public:
    ListStudy(const StudyKind& kind, CDataPane& pane);

    using CurveStudy::Append; // without data until the next request
    void DeleteAllInstances();

    bool ToggleHidden() override;
    bool IsFirstInstanceVisible() const override { return !m_instances.empty() && !m_instances.front()->IsHidden(); }
    bool IsHidden() const override;
    bool SetInstanceHidden(int instance, bool hidden) override;
    bool SetAllInstancesHidden(bool hidden) override;
    bool HitTest(CPoint point, int& distance, int& instance) const override;
    int LengthInSight(int instance) const override;
    bool DeleteInstance(int instance) override;
    void ShowSelectedReport() override;
    StudyResult PropertiesCanBeImmediate(bool immediate) override;
    void Save(StreamData& stream) const override;
    void Load(StreamData& stream) override;

protected:
    // False when the user cancels. The study may end while the dialogs are open.
    virtual bool EditEntries(StudyEntries& entries, bool immediate);
};
