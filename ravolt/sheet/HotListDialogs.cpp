#include "ravolt/sheet/HotListDialogs.h"

#include "platform/core/include/Services.h"
#include "platform/core/include/TypedNumber.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/ListBox.h"
#include "ravolt/grid/ColorRows.h"

using namespace dlg;
using Values = HotListDialog::Values;

namespace {

constexpr UINT kNames = 1025, kFromHotList = 1026, kByExchanges = 2115;
constexpr char kWaiting[] = "Requesting Hot Lists... Please retry in few seconds.";
constexpr int kNamesWidth = 350;

constexpr struct {
    HotListRange HotListFilter::*range;
    const char* text;
    UINT on, minimumOn, minimum, maximumOn, maximum;
    bool isCount = true;
} kRanges[] = {{&HotListFilter::price, "Filter based on Last Price (whole numbers)", 1229, 2111, 2113, 2112, 2114, false},
               {&HotListFilter::averageVolume, "Filter based on Average Volume", 2100, 2101, 2103, 2102, 2104},
               {&HotListFilter::volume, "Filter based on Today's Volume", 2105, 2106, 2108, 2107, 2109}};

DlgRows SwitchedNameRows() {
    return {Group("Hot List"), Check(kFromHotList, "Set symbols from Hot List", &Values::on), Choice(kNames, "").Size(kNamesWidth)};
}

DlgRows FilterRows() {
    DlgRows rows{
        Group("Filter"),
        Check(kByExchanges, "Filter based on Exchanges (e.g.,: NYSE,NASDAQ)", [](Values& v) -> bool& { return v.filter.exchangesOn; })
            .If(kFromHotList),
        Text(2116, "", [](Values& v) -> std::string& { return v.filter.exchanges; }).If(kByExchanges)};
    for (size_t i = 0; i < std::size(kRanges); ++i) {
        const auto& row = kRanges[i];
        const auto flag = [&](bool HotListRange::*member) {
            return DlgField([range = row.range, member](Values& v) -> bool& { return (v.filter.*range).*member; });
        };
        const auto bound = [&](size_t end) { return DlgField([i, end](Values& v) -> std::string& { return v.bounds[i][end]; }); };
        rows.insert(rows.end(), {Line(""), Check(row.on, row.text, flag(&HotListRange::on)).If(kFromHotList), Line(""),
                                 Check(row.minimumOn, "Min:", flag(&HotListRange::minimumOn)).If(row.on),
                                 Text(row.minimum, "", bound(0)).If(row.minimumOn),
                                 Check(row.maximumOn, "Max:", flag(&HotListRange::maximumOn)).If(row.on),
                                 Text(row.maximum, "", bound(1)).If(row.maximumOn)});
    }
    return rows;
}

const DlgRows& PlainRows() {
    static const DlgRows rows = DlgRows{Choice(kNames, "").Size(kNamesWidth)} + OkCancelRows();
    return rows;
}
const DlgRows& SwitchedRows() {
    static const DlgRows rows = SwitchedNameRows() + OkCancelRows();
    return rows;
}
const DlgRows& FilteredRows() {
    static const DlgRows rows = SwitchedNameRows() + FilterRows() + OkCancelRows();
    return rows;
}

// Nothing typed is 0. A bound that is switched off may be anything.
double TakeBound(CDataExchange& dx, UINT control, bool isCount) {
    std::string typed;
    DDX_Text(dx, control, typed);
    const NumberMarks marks = isCount ? NumberMarks::Whole : DesktopMarks();
    const std::string plain = PlainNumber(Trim(typed), marks).value_or("?");
    if (!plain.empty() && !IsNumber(plain) && dx.m_dialog.GetDlgItem(control)->IsWindowEnabled())
        dx.Fail("Enter a number." + MarksHint(typed, marks));
    if (!isCount) DDV_NoThousands(dx, control);
    return ParseDouble(plain);
}

} // namespace

HotListDialog::HotListDialog(UINT number, const char* title, std::span<const DlgRow> rows, const HotListChoice& choice, CWnd* parent)
    : CDialog(number, title, rows, &m_values, parent), m_values{choice, {}} {
    OnControl(kFromHotList, BN_CLICKED, &HotListDialog::EnableChoice);
    OnControl(kNames, CBN_DBLCLK, &HotListDialog::OnOK);
}

BOOL HotListDialog::OnInitDialog() {
    const BOOL focus = CDialog::OnInitDialog();
    m_masterList.Open(TopListSet::kMasterList);
    FillNames();
    return focus;
}

void HotListDialog::FillNames() {
    auto* names = static_cast<CComboBox*>(m_hWnd ? GetDlgItem(kNames) : nullptr);
    if (!names) return;
    const std::string chosen = m_hasNames ? names->GetLBText(names->GetCurSel()) : m_values.name;
    const bool hadNames = std::exchange(m_hasNames, m_masterList.Count() > 0);
    names->ResetContent();
    for (int row = 0; row < m_masterList.Count(); ++row) names->AddString(m_masterList.Text(row));
    // A window may still have its list under an older name.
    if (m_hasNames && !chosen.empty() && names->FindStringExact(-1, chosen) < 0) names->AddString(chosen);
    if (!m_hasNames) names->AddString(kWaiting);
    names->SetCurSel(std::max(names->FindStringExact(-1, chosen), 0));
    EnableChoice();
    if (m_hasNames && !hadNames && !GetDlgItem(kFromHotList)) GotoDlgCtrl(names);
}

bool HotListDialog::WantsList() const { return !GetDlgItem(kFromHotList) || IsDlgButtonChecked(kFromHotList); }

void HotListDialog::EnableChoice() {
    GetDlgItem(kNames)->EnableWindow(m_hasNames && WantsList());
    GetDlgItem(IDOK)->EnableWindow(m_hasNames || !WantsList());
}

void HotListDialog::OnOK() {
    if (WantsList() && !m_hasNames) return;
    const auto* names = static_cast<CComboBox*>(GetDlgItem(kNames));
    if (WantsList()) m_values.name = names->GetLBText(names->GetCurSel());
    CDialog::OnOK();
}

CDlgHotLists::CDlgHotLists(const std::string& name, CWnd* parent)
    : HotListDialog(1564, "Hot Lists", PlainRows(), {true, name, {}}, parent) {}

CDlgTopNLists::CDlgTopNLists(const HotListChoice& choice, CWnd* parent) : HotListDialog(171, "Hot Lists", SwitchedRows(), choice, parent) {}

CDlgTopNListsWithFilter::CDlgTopNListsWithFilter(const HotListChoice& choice, CWnd* parent)
    : HotListDialog(669, "Hot Lists With Optional Filter", FilteredRows(), choice, parent) {
    const auto shown = [](double bound) { return bound > 0 ? ShortestDouble(bound) : ""; };
    for (size_t i = 0; i < std::size(kRanges); ++i) {
        const HotListRange& range = m_values.filter.*kRanges[i].range;
        m_values.bounds[i][0] = shown(range.minimum);
        m_values.bounds[i][1] = shown(range.maximum);
    }
}

void CDlgTopNListsWithFilter::DoDataExchange(CDataExchange& dx) {
    HotListDialog::DoDataExchange(dx);
    if (!dx.m_bSaveAndValidate) return;
    for (const auto& row : kRanges) {
        HotListRange& range = m_values.filter.*row.range;
        range.minimum = TakeBound(dx, row.minimum, row.isCount);
        range.maximum = TakeBound(dx, row.maximum, row.isCount);
    }
}
