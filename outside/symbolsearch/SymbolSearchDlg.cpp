#include "outside/symbolsearch/SymbolSearchDlg.h"

#include "outside/marketline/MarketLine.h"
#include "outside/symbolsearch/symbolsearch.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/ListCtrl.h"

namespace {

constexpr UINT kDialog = 190;
enum Control : UINT { kSearch = 1000, kList = 1001, kStatus = 1002 };
constexpr int kSymbolWidth = 90, kNameWidth = 250, kListWidth = 360, kListHeight = 280;
constexpr DWORD kPatienceMs = 15000;
constexpr marketline::LongestAnswer kMostSymbols{.lines = 1000000, .bytes = 64 << 20}; // some hundred thousand are usual

using namespace dlg;
const DlgRow kRows[] = {
    Text(kSearch, "&Symbol or name:").Focus(),
    Table(kList, {"Symbol", "Name"}).Size(kListWidth, kListHeight).Style(LVS_SHOWSELALWAYS),
    Label(kStatus, "Asking the market for its symbols..."),
    Buttons(),
    Push(IDOK, "OK").Disabled(),
    Push(IDCANCEL, "Cancel"),
};

} // namespace

SymbolSearchDlg::SymbolSearchDlg(CWnd* owner) : CDialog(kDialog, "Symbol Search", kRows, nullptr, owner) {
    OnControl(kSearch, EN_CHANGE, &SymbolSearchDlg::ShowMatches);
    OnNotify(kList, LVN_ITEMCHANGED, &SymbolSearchDlg::OnSelectionChanged);
    OnNotify(kList, NM_DBLCLK, &SymbolSearchDlg::OnDoubleClick);
}

SymbolSearchDlg::~SymbolSearchDlg() { m_stop.Set(); }

CListCtrl& SymbolSearchDlg::List() const { return *static_cast<CListCtrl*>(GetDlgItem(kList)); }

std::optional<std::vector<SymbolSearchDlg::Listed>> SymbolSearchDlg::Fetch(CWaitable& stop) {
    using namespace marketline;
    std::optional<std::vector<Listed>> symbols;
    bool over = false;
    const auto take = [&](Answer& answer) {
        over = true;
        if (answer.status != kDone) return;
        symbols.emplace();
        ForEachRow(answer.rows, [&](std::string_view row) {
            RowReader fields(row);
            symbols->push_back({std::string(fields.Text()), std::string(fields.Text())});
        });
    };
    std::optional<MarketLine> line;
    Wire wire([&](Wire::Event event, std::span<const uint8_t> bytes) {
        if (event == Wire::Event::Opened)
            line->Ask("SYMBOLS", take);
        else if (event == Wire::Event::Data)
            line->Receive(bytes);
        else
            over = true;
    });
    line.emplace(wire, kMostSymbols);
    wire.Dial(DialMarket("", MarketPort::Line));
    while (!over) {
        std::vector<CWaitable*> objects{&stop};
        wire.AddWaitables(objects, true);
        if (const int ready = WaitAny(objects, kPatienceMs); ready == 0 || ready == kWaitTimeout) break;
        wire.Serve(true);
    }
    return symbols;
}

BOOL SymbolSearchDlg::OnInitDialog() {
    const BOOL result = CDialog::OnInitDialog();
    List().SetExtendedStyle(LVS_EX_FULLROWSELECT);
    List().ModifyStyle(LVS_SINGLESEL, 0);
    List().SetColumnWidth(0, kSymbolWidth);
    List().SetColumnWidth(1, kNameWidth);
    m_fetching.Start([this, self = std::weak_ptr(m_self)] {
        PostFunction([self, symbols = Fetch(m_stop)] {
            if (const auto dialog = self.lock(); dialog && (*dialog)->m_hWnd) (*dialog)->OnFetched(symbols);
        });
        return 0;
    });
    return result;
}

BOOL SymbolSearchDlg::PreTranslateMessage(MSG& message) {
    const auto key = message.wParam;
    const bool moves = message.message == WM_KEYDOWN && (key == VK_UP || key == VK_DOWN || key == VK_PRIOR || key == VK_NEXT);
    if (!moves || GetFocus() != GetDlgItem(kSearch)) return CDialog::PreTranslateMessage(message);
    List().SendMessage(WM_KEYDOWN, key, message.lParam);
    return TRUE;
}

void SymbolSearchDlg::OnFetched(std::optional<std::vector<Listed>> symbols) {
    SetDlgItemText(kStatus, symbols ? "Hold Ctrl or Shift to pick several." : "The market cannot be reached.");
    if (symbols) m_symbols = std::move(*symbols);
    std::ranges::sort(m_symbols, {}, &Listed::symbol);
    ShowMatches();
}

void SymbolSearchDlg::ShowMatches() {
    const std::string sought = Lower(Trim(GetDlgItemText(kSearch)));
    List().DeleteAllItems();
    int best = 0;
    for (const auto& [symbol, name] : m_symbols) {
        if (Lower(symbol).find(sought) == symbol.npos && Lower(name).find(sought) == name.npos) continue;
        const int row = List().InsertItem(List().GetItemCount(), symbol);
        List().SetItemText(row, 1, name);
        if (Lower(symbol) == sought) best = row;
    }
    // Typing a symbol and pressing Enter picks it.
    constexpr UINT kChosen = LVIS_SELECTED | LVIS_FOCUSED;
    if (!sought.empty() && List().GetItemCount() > 0) List().SetItemState(best, kChosen, kChosen);
    GetDlgItem(IDOK)->EnableWindow(List().GetSelectedCount() > 0);
}

void SymbolSearchDlg::OnSelectionChanged(NMHDR&, LRESULT&) { GetDlgItem(IDOK)->EnableWindow(List().GetSelectedCount() > 0); }

void SymbolSearchDlg::OnOK() {
    for (int row = -1; (row = List().GetNextItem(row, LVNI_SELECTED)) >= 0;) m_picked.push_back(List().GetItemText(row));
    if (!m_picked.empty()) CDialog::OnOK();
}

extern "C" int SearchSymbols(HWND owner, CVariant* picked) {
    SymbolSearchDlg dialog(CWnd::FromWindowHandle(owner));
    if (dialog.DoModal() != IDOK) return 0;
    *picked = dialog.Picked();
    return kSymbolsPicked;
}
