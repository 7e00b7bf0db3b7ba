// The commands that add, edit, hide and remove a chart's studies. A dialog may outlive the chart, which is why nothing follows a step that
// has changed nothing.
#pragma once
#include "ravolt/chart/ChartPart.h"

class CDataPane;
class CStudy;
class PaneStudies;
struct StudyRow;

class ChartStudies : public ChartPart {
public:
    explicit ChartStudies(EChartView& view);

    bool ChangeStudies(int pane, const std::function<bool(PaneStudies&)>& change); // true when `change` says that it has changed them
    void EditStudy(CStudy& study);
    void RemoveStudy(CStudy& study); // a pane goes with its study
    void RemoveActivePane();         // the price pane stays
    void RemoveAllStudies();
    bool HasStudies() const;
    void EditToggledStudy(UINT button); // of the toolbar

    // A chart has one selected instance at most
    CStudy* Selected() const;
    bool DeleteSelected();        // false: none is selected
    bool DeleteSelectedInSight(); // the same, but one that has been scrolled out of its pane stays
    void ReleaseSelected(const CDataPane* except = nullptr);

private:
    CDataPane* PaneFor(const StudyRow& row) const; // null for a study that makes its own
    void OnStudyCommand(const StudyRow& row);
    bool AddExpressionPane();               // false: he has given it up
    void OnStudiesChanged(CDataPane& pane); // a study pane that is empty goes
    void OnEditStudies();
    void EditSelected(bool immediate);
    void EditPaneStudy();
};
