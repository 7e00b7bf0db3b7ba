#include "ravolt/chart/ChartStudies.h"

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

#include <algorithm>

ChartStudies::ChartStudies(EChartView& view) : ChartPart(view) {
    for (const StudyRow& row : StudyRows()) {
        if (row.command.id) {
            Bind(row.command.id, [this, &row] { OnStudyCommand(row); });
            BindUpdate(row.command.id, row.command.id, [this, &row](CCmdUI& ui) {
                const CDataPane* pane = PaneFor(row);
                const TRecordSet* bars = m_view.GetMainRecordSet();
                const bool isTooLong = bars && bars->GetIntervalDWord() > row.longestInterval;
                ui.Enable(m_view.m_bTickChart ? (row.offer & StudyRow::kOnTicks) != 0 : !isTooLong);
                ui.SetCheck(pane && pane->Studies().FindStudy(row.type));
            });
        }
        if (!row.toggle) continue;
        Bind(row.toggle, [this, &row] { ChangeStudies(0, [&](PaneStudies& studies) { return studies.ToggleStudy(row.type); }); });
        BindUpdate(row.toggle, row.toggle, [this, &row](CCmdUI& ui) {
            const CStudy* study = m_view.GetPricePane() ? m_view.GetPricePane()->Studies().FindStudy(row.type) : nullptr;
            ui.SetCheck(study && study->IsFirstInstanceVisible());
        });
    }
    for (const UINT id : {ID_STUDIES_HIDE_ALL, ID_STUDIES_UNHIDE_ALL})
        Bind(id, [this, id] {
            ChangeStudies(0, [&](PaneStudies& studies) { return studies.SetAllInstancesHidden(id == ID_STUDIES_HIDE_ALL); });
        });
    Bind(ID_STUDY_HIDE, [this] { ChangeStudies(m_view.m_nActivePane, &PaneStudies::HideSelectedInstance); });
    Bind(ID_STUDY_REMOVE_SELECTED, [this] { DeleteSelected(); });
    Bind(ID_STUDY_EDIT_SELECTED, [this] { EditSelected(false); });
    Bind(ID_HIT_PREFERENCES, [this] {
        if (m_view.m_lines.Ask(&PaneLines::EditSelectedLine)) return;
        Selected() ? EditSelected(true) : EditPaneStudy();
    });
    Bind(ID_REPORT_TRADES, [this] {
        if (CStudy* study = Selected()) study->ShowSelectedReport();
    });
    Bind(ID_STUDY_PANE_REMOVE, [this] { RemoveActivePane(); });
    Bind(ID_STUDY_PANE_PREFERENCES, [this] { EditPaneStudy(); });
    Bind(ID_STUDIES_REMOVE_ALL, [this] { RemoveAllStudies(); });
    Bind(ID_STUDIES_EDIT, [this] { OnEditStudies(); });
    BindUpdate(ID_STUDIES_EDIT, ID_STUDIES_EDIT, [this](CCmdUI& ui) { ui.Enable(HasStudies()); });
    Bind(ID_STUDY_PREFERENCES, EditStudyDefaults);
}

// ---- Adding

CDataPane* ChartStudies::PaneFor(const StudyRow& row) const {
    return row.where == StudyRow::kOwnPane ? nullptr : m_view.GetPane(row.where == StudyRow::kMenuPane ? m_view.m_menus.Pane() : 0);
}

void ChartStudies::OnStudyCommand(const StudyRow& row) {
    if (row.type == kCyclesStudy && !Globals().m_bEnableOrvaneCyclesStudy) return;
    m_view.m_lines.ReleaseSelected(); // the next Delete isn't meant for what he had before
    ReleaseSelected();
    if (row.where == StudyRow::kOwnPane) {
        const bool multiple = row.type == kStochasticStudy && IsKeyPressed(VK_SHIFT) && IsKeyPressed(VK_CONTROL);
        if (row.type == kDataDrivenPaneStudy ? !AddExpressionPane() : !m_view.AddPane(0, true, multiple ? kMultiStochStudy : row.type))
            return;
        m_view.m_files.ReturnDrawings({m_view.m_arrPanes.back().get()});
        OnStudiesChanged(*m_view.m_arrPanes.back());
    } else if (CDataPane* pane = PaneFor(row); pane && pane->Studies().AddStudy(row.type)) {
        OnStudiesChanged(*pane);
    }
}

// It has nothing to show until he has said what.
bool ChartStudies::AddExpressionPane() {
    const HWND self = m_view.m_hWnd;
    std::vector<int> heights;
    for (const auto& pane : m_view.m_arrPanes) heights.push_back(pane->GetHeightPercent());
    if (!m_view.AddPane(0, true, kDataDrivenPaneStudy)) return false;
    CDataPane& added = *m_view.m_arrPanes.back();
    if (added.Studies().AddStudy(kDataDrivenPaneStudy) && !added.Studies().IsEmpty()) return true;
    if (!CWnd::FromWindowHandle(self) || !std::ranges::count(m_view.m_arrPanes, &added, &std::unique_ptr<CDataPane>::get))
        return false; // closed
    m_view.RemovePane(added);
    for (size_t i = 0; i < std::min(heights.size(), m_view.m_arrPanes.size()); ++i) m_view.m_arrPanes[i]->SetHeightPercent(heights[i]);
    m_view.LayoutPanes();
    return false;
}

void ChartStudies::EditToggledStudy(UINT button) {
    for (const StudyRow& row : StudyRows())
        if (row.toggle && row.toggle == button) ChangeStudies(0, [&](PaneStudies& studies) { return studies.AddStudy(row.type, true); });
}

// ---- Changing

bool ChartStudies::ChangeStudies(int index, const std::function<bool(PaneStudies&)>& change) {
    CDataPane* pane = m_view.GetPane(index);
    if (!pane || !change(pane->Studies())) return false;
    OnStudiesChanged(*pane);
    return true;
}

void ChartStudies::OnStudiesChanged(CDataPane& pane) {
    if (!pane.IsBarPane() && pane.Studies().IsEmpty()) {
        m_view.RemovePane(pane);
    } else {
        pane.RefreshAll();
        pane.GetVScale()->Invalidate(); // its markers, also when the range is set by hand
    }
    Frame().MarkWorkspaceDirty();
    m_view.RefreshCursorWindow();
}

void ChartStudies::EditStudy(CStudy& study) {
    CDataPane& pane = study.GetPane();
    if (pane.Studies().EditStudy(study)) OnStudiesChanged(pane);
}

void ChartStudies::RemoveStudy(CStudy& study) {
    CDataPane& pane = study.GetPane();
    if (pane.IsBarPane() || (pane.IsVolumePane() && pane.Studies().List().size() > 1)) // the pane stays
        pane.Studies().RemoveStudy(study);
    else if (pane.Lines().MayGoWithPane())
        pane.Studies().DeleteAllStudies();
    else
        return;
    OnStudiesChanged(pane);
}

void ChartStudies::RemoveActivePane() {
    CDataPane* pane = m_view.GetPane(m_view.m_nActivePane);
    if (!pane || pane == m_view.m_arrPanes[0].get() || !pane->Lines().MayGoWithPane()) return;
    m_view.RemovePane(*pane);
    Frame().MarkWorkspaceDirty();
}

void ChartStudies::RemoveAllStudies() {
    const HWND self = m_view.m_hWnd;
    const auto losesLines = [this](const auto& pane) { return pane != m_view.m_arrPanes[0] && pane->Lines().HasLines(); };
    const std::string lines = std::ranges::any_of(m_view.m_arrPanes, losesLines) ? ", and the lines and notes in their panes" : "";
    if (!HasStudies()) return;
    const int answer = AfxMessageBox("Remove all studies" + lines + "?", MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION);
    if (answer != IDYES || !CWnd::FromWindowHandle(self)) return;
    m_view.RemoveStudyPanes(true);
    if (CDataPane* price = m_view.GetPricePane()) OnStudiesChanged(*price);
}

bool ChartStudies::HasStudies() const {
    const CDataPane* price = m_view.GetPricePane();
    return m_view.m_arrPanes.size() > 1 || (price && !price->Studies().IsEmpty());
}

void ChartStudies::OnEditStudies() {
    const HWND self = m_view.m_hWnd;
    if (HasStudies() && CDlgEditStudies(m_view).DoModal() == CDlgEditStudies::kRemoveAll && CWnd::FromWindowHandle(self))
        RemoveAllStudies();
}

// ---- The selected instance; a chart has one at most

CStudy* ChartStudies::Selected() const {
    for (const auto& pane : m_view.m_arrPanes)
        if (CStudy* study = pane->Studies().SelectedStudy()) return study;
    return nullptr;
}

void ChartStudies::ReleaseSelected(const CDataPane* except) {
    for (auto& pane : m_view.m_arrPanes)
        if (pane.get() != except) pane->Studies().ClearSelection();
}

void ChartStudies::EditSelected(bool immediate) {
    CStudy* study = Selected();
    if (!study) return;
    CDataPane& pane = study->GetPane();
    if (pane.Studies().EditStudy(*study, immediate)) OnStudiesChanged(pane);
}

// Of the pane that was clicked last.
void ChartStudies::EditPaneStudy() {
    if (CDataPane* pane = m_view.GetPane(m_view.m_nActivePane); pane && pane->EditMainStudy()) OnStudiesChanged(*pane);
}

bool ChartStudies::DeleteSelectedInSight() {
    constexpr int kOverlooked = 20; // pixels of a line
    const CStudy* study = Selected();
    if (!study) return false;
    const int length = study->LengthInSight(study->GetPane().Studies().SelectedInstance(*study));
    if (length >= kOverlooked) return DeleteSelected();
    const auto isThere = study->WatchLifetime();
    const std::string question = "Remove the study (" + study->GetTitle() + ")? Nearly all of it is out of sight.";
    if (length && AfxMessageBox(question, MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) == IDYES && isThere() && Selected() == study)
        DeleteSelected();
    return true;
}

bool ChartStudies::DeleteSelected() {
    CStudy* study = Selected();
    if (!study) return false;
    CDataPane& pane = study->GetPane();
    if (pane.Studies().DeleteSelectedInstance()) OnStudiesChanged(pane);
    return true;
}
