// The commands that add, edit, hide and remove a chart's studies. A dialog may outlive the chart, which is why nothing follows a step that
// has changed nothing.
#include "ECommon/Globals.h"
#include "platform/core/include/Services.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/messages.h"
#include "ravolt/chart/ChartMenuRows.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/chart/EditStudiesDialog.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/studies/StudyCommands.h"
#include "ravolt/studies/StudyDefaults.h"

void EChartView::BindStudyCommands() {
    const auto bind = [this](UINT id, auto action) {
        BindCommand(id, id, CN_COMMAND, [action](UINT) {
            action();
            return TRUE;
        });
    };
    for (const StudyRow& row : StudyRows()) {
        if (row.command.id) {
            bind(row.command.id, [this, &row] { OnStudyCommand(row); });
            BindUpdate(row.command.id, row.command.id, [this, &row](CCmdUI& ui) {
                const CDataPane* pane = PaneFor(row);
                const TRecordSet* bars = GetMainRecordSet();
                const bool isTooLong = bars && bars->GetIntervalDWord() > row.longestInterval;
                ui.Enable(m_bTickChart ? (row.offer & StudyRow::kOnTicks) != 0 : !isTooLong);
                ui.SetCheck(pane && pane->Studies().FindStudy(row.type));
            });
        }
        if (!row.toggle) continue;
        bind(row.toggle, [this, &row] { ChangeStudies(0, [&](PaneStudies& studies) { return studies.ToggleStudy(row.type); }); });
        BindUpdate(row.toggle, row.toggle, [this, &row](CCmdUI& ui) {
            const CStudy* study = GetPricePane() ? GetPricePane()->Studies().FindStudy(row.type) : nullptr;
            ui.SetCheck(study && study->IsFirstInstanceVisible());
        });
    }
    OnMessage(WM_EDIT_TOGGLED_STUDY, &EChartView::OnEditToggledStudy);

    for (const UINT id : {ID_STUDIES_HIDE_ALL, ID_STUDIES_UNHIDE_ALL})
        bind(id, [this, id] {
            ChangeStudies(0, [&](PaneStudies& studies) { return studies.SetAllInstancesHidden(id == ID_STUDIES_HIDE_ALL); });
        });
    bind(ID_STUDY_HIDE, [this] { ChangeStudies(m_nActivePane, &PaneStudies::HideSelectedInstance); });
    bind(ID_STUDY_REMOVE_SELECTED, [this] { DeleteSelectedStudy(); });
    bind(ID_STUDY_EDIT_SELECTED, [this] { EditSelectedStudy(false); });
    bind(ID_HIT_PREFERENCES, [this] {
        if (!AskLines(&PaneLines::EditSelectedLine)) EditSelectedStudy(true);
    });
    bind(ID_REPORT_TRADES, [this] {
        if (CStudy* study = SelectedStudy()) study->ShowSelectedReport();
    });
    bind(ID_STUDY_PANE_PREFERENCES, [this] {
        if (CDataPane* pane = GetPane(m_nActivePane); pane && pane->EditMainStudy()) OnStudiesChanged(*pane);
    });
    bind(ID_STUDIES_REMOVE_ALL, [this] { RemoveAllStudies(); });
    bind(ID_STUDIES_EDIT, [this] { OnEditStudies(); });
    BindUpdate(ID_STUDIES_EDIT, ID_STUDIES_EDIT, [this](CCmdUI& ui) { ui.Enable(HasStudies()); });
    bind(ID_STUDY_PREFERENCES, EditStudyDefaults);
}

// ---- Adding

CDataPane* EChartView::PaneFor(const StudyRow& row) const {
    return row.where == StudyRow::kOwnPane ? nullptr : GetPane(row.where == StudyRow::kMenuPane ? m_nMenuPane : 0);
}

void EChartView::OnStudyCommand(const StudyRow& row) {
    if (row.type == kCyclesStudy && !Globals().m_bEnableOrvaneCyclesStudy) return;
    if (row.where == StudyRow::kOwnPane) {
        const bool multiple = row.type == kStochasticStudy && IsKeyPressed(VK_SHIFT) && IsKeyPressed(VK_CONTROL);
        if (AddPane(0, true, multiple ? kMultiStochStudy : row.type)) OnStudiesChanged(*m_arrPanes.back());
    } else if (CDataPane* pane = PaneFor(row); pane && pane->Studies().AddStudy(row.type)) {
        OnStudiesChanged(*pane);
    }
}

LRESULT EChartView::OnEditToggledStudy(WPARAM button, LPARAM) {
    for (const StudyRow& row : StudyRows())
        if (row.toggle && row.toggle == button) ChangeStudies(0, [&](PaneStudies& studies) { return studies.AddStudy(row.type, true); });
    return 1;
}

// ---- Changing

bool EChartView::ChangeStudies(int index, const std::function<bool(PaneStudies&)>& change) {
    CDataPane* pane = GetPane(index);
    if (!pane || !change(pane->Studies())) return false;
    OnStudiesChanged(*pane);
    return true;
}

void EChartView::OnStudiesChanged(CDataPane& pane) {
    if (!pane.IsBarPane() && pane.Studies().IsEmpty()) {
        RemovePane(pane);
    } else {
        pane.RefreshAll();
        pane.GetVScale()->Invalidate(); // its markers, also when the range is set by hand
    }
    Frame().MarkWorkspaceDirty();
    RefreshCursorWindow();
}

void EChartView::EditStudy(CStudy& study) {
    CDataPane& pane = study.GetPane();
    if (pane.Studies().EditStudy(study)) OnStudiesChanged(pane);
}

void EChartView::RemoveStudy(CStudy& study) {
    CDataPane& pane = study.GetPane();
    if (pane.IsBarPane() || pane.IsVolumePane())
        pane.Studies().RemoveStudy(study);
    else
        pane.Studies().DeleteAllStudies();
    OnStudiesChanged(pane);
}

void EChartView::RemoveAllStudies() {
    RemoveStudyPanes(true);
    if (CDataPane* price = GetPricePane()) OnStudiesChanged(*price);
}

bool EChartView::HasStudies() const { return m_arrPanes.size() > 1 || (GetPricePane() && !GetPricePane()->Studies().IsEmpty()); }

void EChartView::OnEditStudies() {
    const HWND self = m_hWnd;
    if (HasStudies() && CDlgEditStudies(*this).DoModal() == CDlgEditStudies::kRemoveAll && FromWindowHandle(self)) RemoveAllStudies();
}

// ---- The selected instance; a chart has one at most

CStudy* EChartView::SelectedStudy() const {
    for (const auto& pane : m_arrPanes)
        if (CStudy* study = pane->Studies().SelectedStudy()) return study;
    return nullptr;
}

void EChartView::ReleaseSelectedStudies(const CDataPane& except) {
    for (auto& pane : m_arrPanes)
        if (pane.get() != &except) pane->Studies().ClearSelection();
}

void EChartView::EditSelectedStudy(bool immediate) {
    CStudy* study = SelectedStudy();
    if (!study) return;
    CDataPane& pane = study->GetPane();
    if (pane.Studies().EditStudy(*study, immediate)) OnStudiesChanged(pane);
}

bool EChartView::DeleteSelectedStudy() {
    for (int i = 0; i < int(m_arrPanes.size()); ++i)
        if (ChangeStudies(i, &PaneStudies::DeleteSelectedInstance)) return true;
    return false;
}

void EChartView::DisplayStudyMenu(CPoint point) {
    const CStudy* study = SelectedStudy();
    const HWND self = m_hWnd;
    ShowMenu(study && study->GetType() == kParabolicSarStudy ? kTradingStudyMenu : kStudyMenu, point);
    ::PostMessage(self, WM_FORGET_MENU_PANE);
}
