#include "ravolt/drawing/ToolDialogs.h"

#include "platform/ui/include/Button.h"
#include "platform/ui/include/ListBox.h"
#include "platform/ui/include/PropertySheet.h"
#include "ravolt/drawing/Tool.h"
#include "ravolt/drawing/Tools.h"

#include <algorithm>

namespace {

constexpr UINT kHelpTopic = 5; // of charts, which tells how to draw

template <class Window> class ToolForm : public Window {
public:
    static constexpr bool kIsPage = std::is_same_v<Window, CPropertyPage>;

    ToolForm(const Tool& tool, const Tool::Window& window, ToolValues& values, const CDataPane* pane, bool forSeveral)
        : Window(window.number, window.title, {}), m_settings(tool.Describe().settings), m_values(values),
          m_controls(tool.MakeControls({*this, values, pane, forSeveral})) {
        for (const Setting& setting : m_settings) {
            if (!setting.row || (kIsPage && !setting.onPage)) continue;
            DlgRow& row = m_rows.emplace_back(*setting.row);
            if (setting.entries.empty()) row.field = setting.stored.field;
            if (kIsPage && setting.pageText) row.text = setting.pageText;
        }
        if (!kIsPage)
            m_rows.insert(m_rows.end(),
                          {dlg::Buttons(), dlg::Push(IDOK, "OK"), dlg::Push(IDCANCEL, "Cancel"), dlg::Push(kRemoveLine, "Remove")});
        this->SetRows(m_rows, &values);
    }

private:
    CComboBox& ChoiceOf(const Setting& setting) const { return static_cast<CComboBox&>(*this->GetDlgItem(setting.row->id)); }

    BOOL OnInitDialog() override {
        for (const Setting& setting : m_settings)
            for (size_t i = 0; i < setting.entries.size(); ++i) ChoiceOf(setting).SetItemData(int(i), WPARAM(setting.entries[i]));
        const BOOL result = Window::OnInitDialog();
        m_controls->OnInit();
        m_ready = true;
        return result;
    }

    void ExchangeEntry(const Setting& setting, bool save) {
        CComboBox& choice = ChoiceOf(setting);
        const DlgField& member = setting.stored.field;
        if (!save) {
            int index = choice.GetCount() - 1;
            while (index >= 0 && DlgValue(int64_t(choice.GetItemData(index))) != member.Get(&m_values)) --index;
            choice.SetCurSel(index);
        } else if (choice.GetCurSel() >= 0) {
            member.Set(&m_values, int64_t(choice.GetItemData(choice.GetCurSel())));
        } else if (setting.noEntry) {
            member.Set(&m_values, int64_t(*setting.noEntry));
        }
    }

    void DoDataExchange(CDataExchange& dx) override {
        Window::DoDataExchange(dx);
        for (const Setting& setting : m_settings)
            if (!setting.entries.empty() && !dx.failed) ExchangeEntry(setting, dx.m_bSaveAndValidate);
    }

    BOOL OnCommandNotice(UINT id, int code, CWnd* control) override {
        if (id == kRemoveLine && code == BN_CLICKED && !kIsPage) {
            this->EndDialog(kRemoveLine);
            return TRUE;
        }
        if (m_ready) m_controls->OnNotice(id, code);
        return Window::OnCommandNotice(id, code, control);
    }

    CBrush* OnCtlColor(CDC& dc, CWnd& control, UINT kind) override {
        CBrush* own = m_controls->OnCtlColor(dc, control);
        return own ? own : Window::OnCtlColor(dc, control, kind);
    }

    const Settings& m_settings;
    ToolValues& m_values;
    std::vector<DlgRow> m_rows;
    std::unique_ptr<ToolControls> m_controls;
    bool m_ready = false;
};

// Its pages change copies of the defaults.
class CLinePropertySheet : public CPropertySheet {
public:
    CLinePropertySheet() : CPropertySheet("Tool Preferences") {
        m_helpContext = kHelpTopic;
        std::vector<const ToolRow*> rows = ToolsWithPage();
        std::ranges::sort(rows, {}, [](const ToolRow* row) { return std::pair(row->menuPlace == 0, row->menuPlace); });
        for (const ToolRow* row : rows) {
            const Tool& tool = row->tool();
            Page& page = m_toolPages.emplace_back(Page{row, tool.Copy(tool.Defaults())});
            page.window = std::make_unique<ToolForm<CPropertyPage>>(tool, tool.Describe().page, *page.values, nullptr, false);
            AddPage(*page.window, row->menuPlace ? row->caption : "");
        }
    }
    void SelectPageByKey(int key) {
        for (const Page& page : m_toolPages)
            if (page.row->pageKey == key) SetActivePage(*page.window);
    }
    void TakeDefaults() const {
        for (const Page& page : m_toolPages) page.row->tool().SetDefaults(*page.values);
    }

private:
    struct Page {
        const ToolRow* row;
        std::shared_ptr<ToolValues> values;
        std::unique_ptr<CPropertyPage> window;
    };
    std::vector<Page> m_toolPages;
};

int KeyOfCurrentTool() {
    const ToolRow* row = CurrentTool();
    if (row && row->pageKey) return row->pageKey;
    return FindToolCommand(row ? ID_TOOL_PROJECTION : ID_TOOL_RETRACEMENT)->pageKey;
}

} // namespace

int RunToolDialog(const Tool& tool, ToolValues& values, const CDataPane* pane, bool forSeveral) {
    return ToolForm<CDialog>(tool, tool.Describe().dialog, values, pane, forSeveral).DoModal();
}

void EditLineDefaults(int startKey) {
    CLinePropertySheet sheet;
    sheet.SelectPageByKey(startKey ? startKey : KeyOfCurrentTool());
    if (sheet.DoModal() != IDOK) return;
    sheet.TakeDefaults();
    SaveLineDefaults();
}
