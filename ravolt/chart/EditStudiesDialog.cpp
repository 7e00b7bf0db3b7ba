#include "ravolt/chart/EditStudiesDialog.h"

#include "platform/core/include/Services.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/ListBox.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/panes/Study.h"
#include "ravolt/studies/StudyDialog.h"

constexpr UINT kList = 1044, kEdit = 1106, kRemove = 1140;

static const DlgRow s_rows[] = {
    dlg::List(kList).Size(320, 170),
    dlg::Line(""),
    dlg::Push(kEdit, "&Edit..."),
    dlg::Push(kRemove, "&Remove"),
    dlg::Buttons(),
    dlg::Push(IDCANCEL, "Close").Style(BS_DEFPUSHBUTTON),
    dlg::Push(CDlgEditStudies::kRemoveAll, "Remo&ve All"),
};

CDlgEditStudies::CDlgEditStudies(EChartView& view)
    : CDialog(236, "Edit Studies", s_rows, nullptr, &view), m_view(view), m_viewWindow(view.m_hWnd) {
    m_helpContext = kStudyHelpTopic;
    OnCommand(kEdit, &CDlgEditStudies::OnEdit);
    OnControl(kList, LBN_DBLCLK, &CDlgEditStudies::OnEdit);
    OnCommand(kRemove, &CDlgEditStudies::OnRemove);
    OnCommand(kRemoveAll, &CDlgEditStudies::OnRemoveAll);
}

BOOL CDlgEditStudies::OnInitDialog() {
    const BOOL focusFirst = CDialog::OnInitDialog();
    Fill(nullptr);
    return focusFirst;
}

BOOL CDlgEditStudies::PreTranslateMessage(MSG& message) {
    if (message.hwnd != List().m_hWnd || message.message != WM_KEYDOWN || message.wParam != VK_DELETE)
        return CDialog::PreTranslateMessage(message);
    PostMessage(WM_COMMAND, kRemove);
    return TRUE;
}

CListBox& CDlgEditStudies::List() const { return static_cast<CListBox&>(*GetDlgItem(kList)); }

// Anew after each step, as a removal may take a pane with further studies along.
void CDlgEditStudies::Fill(const CStudy* selected) {
    m_entries.clear();
    if (!m_hWnd) return;
    List().ResetContent();
    if (!CWnd::FromWindowHandle(m_viewWindow)) return;
    for (const auto& pane : m_view.m_arrPanes)
        for (const auto& study : pane->Studies().List()) {
            m_entries.push_back({study.get(), study->WatchLifetime()});
            const int index = List().AddString(study->GetTitle());
            if (study.get() == selected) List().SetCurSel(index);
        }
    GotoDlgCtrl(&List()); // the next Enter means Close, not another one
}

CStudy* CDlgEditStudies::Selected() const {
    const size_t index = size_t(List().GetCurSel());
    return index < m_entries.size() && m_entries[index].stillThere() ? m_entries[index].study : nullptr;
}

void CDlgEditStudies::OnEdit() {
    CStudy* study = Selected();
    if (!study) return;
    const auto stillThere = study->WatchLifetime();
    m_view.m_studies.EditStudy(*study);
    Fill(stillThere() ? study : nullptr);
}

void CDlgEditStudies::OnRemove() {
    if (CStudy* study = Selected()) m_view.m_studies.RemoveStudy(*study);
    Fill(nullptr);
}
