#include "ravolt/sheet/IndustryGroupsDialog.h"

#include "client/include/ArkwellClient.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/ListCtrl.h"
#include "ravolt/grid/ColorRows.h"

using namespace dlg;

namespace {

constexpr UINT kTree = 1165, kFillTimer = 1, kFillMs = 200;
constexpr char kGroups[] = "IndustryGroups,";

const DlgRows& SectorRows() {
    static const DlgRows rows = DlgRows{Tree(kTree).Size(340, 320).Focus(),
                                        Radio(&CDlgIndustryGroups::Values::mode,
                                              {{1245, kInsertionTexts[0]}, {1246, kInsertionTexts[1]}, {1247, kInsertionTexts[2]}})}
                                + OkCancelRows();
    return rows;
}

// Sectors and their industries can be read at once.
std::vector<std::string> NamesOf(const std::string& list) {
    SymbolSet* set = pArkwellClient ? pArkwellClient->CreateSymbolSet((kGroups + list).c_str()) : nullptr;
    if (!set) return {};
    std::vector<std::string> names;
    for (int32_t record = 0; record < int32_t(set->GetNSymbols()); ++record)
        if (const char* name = set->GetString(record, 1)) names.emplace_back(name);
    pArkwellClient->DeleteSymbolSet(set);
    return names;
}

} // namespace

CDlgIndustryGroups::CDlgIndustryGroups(InsertionMode mode, CWnd* parent)
    : CDialog(1762, "Sector Lists", SectorRows(), &m_values, parent), m_values{mode} {
    OnNotify(kTree, NM_DBLCLK, &CDlgIndustryGroups::OnDoubleClick);
}

std::string CDlgIndustryGroups::GetSymbolSetExpression() const { return kGroups + m_industry; }

CTreeCtrl& CDlgIndustryGroups::GetTree() const { return *static_cast<CTreeCtrl*>(GetDlgItem(kTree)); }

BOOL CDlgIndustryGroups::OnInitDialog() {
    const BOOL focus = CDialog::OnInitDialog();
    GetTree().InsertItem("Industry Groups");
    SetTimer(kFillTimer, kFillMs, [this] { FillTree(); });
    FillTree();
    return focus;
}

void CDlgIndustryGroups::FillTree() {
    constexpr bool kSorted = true;
    CTreeCtrl& tree = GetTree();
    for (const std::string& sector : NamesOf("Sectors")) {
        const HTREEITEM parent = tree.InsertItem(sector, tree.GetRootItem(), kSorted);
        for (const std::string& industry : NamesOf("Industries," + sector)) tree.InsertItem(industry, parent, kSorted);
    }
    if (!tree.ItemHasChildren(tree.GetRootItem())) return;
    tree.Expand(tree.GetRootItem(), TVE_EXPAND);
    KillTimer(kFillTimer);
}

bool CDlgIndustryGroups::HasChosen() const {
    const CTreeCtrl& tree = GetTree();
    const HTREEITEM item = tree.GetSelectedItem();
    return item && item != tree.GetRootItem() && !tree.ItemHasChildren(item);
}

void CDlgIndustryGroups::OnOK() {
    CTreeCtrl& tree = GetTree();
    if (!HasChosen()) {
        tree.Expand(tree.GetSelectedItem(), TVE_EXPAND);
        MessageBox("Choose one of the industries in a sector.", Title(), MB_ICONASTERISK);
        return GotoDlgCtrl(&tree);
    }
    m_industry = tree.GetItemText(tree.GetSelectedItem());
    CDialog::OnOK();
}
