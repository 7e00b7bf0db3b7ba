// The dialogs that deal with many drawings at once.
#pragma once
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/ListCtrl.h"
#include "ravolt/panes/LineGroup.h"
#include "ravolt/panes/PaneLines.h"

#include <deque>
#include <map>

class CMenu;

// Thickness, colour and style for all drawings of a symbol.
class CDlgLinesProperties : public CDialog {
public:
    CDlgLinesProperties();
    void ApplyTo(CLineGroup& group) const;

    struct Values {
        int32_t useColor = 1, useWidth = 1, useStyle = 0;
        COLORREF color = RGB(0, 0, 255);
        int32_t width = 1, style = PS_SOLID;
    };

private:
    BOOL OnInitDialog() override;
    BOOL OnCommandNotice(UINT id, int code, CWnd* control) override;
    void EnableStyle();
    Values m_values;
};

// "Edit Lines...". It works on copies; OK hands them to the charts whose drawings were changed.
class CDlgLines : public CDialog {
public:
    CDlgLines();
    ~CDlgLines() override;
    void AddChart(const std::string& title, CDataPane& pane); // first the one that opens the dialog

private:
    struct Chart {
        std::string title;
        std::weak_ptr<PaneLines> lines; // the chart may close meanwhile
        const CDataPane* pane;
        std::string shownSymbol;
        uint8_t priceType; // of the shown symbol
        LineGroups groups;
        bool changed = false;
    };
    struct Item { // a chart's has no group, and a group's no line
        Chart* chart = nullptr;
        CLineGroup* group = nullptr;
        CLine* line = nullptr;
        HTREEITEM handle = nullptr;
    };
    BOOL OnInitDialog() override;
    void OnOK() override;
    BOOL PreTranslateMessage(MSG& message) override;

    class Notation;
    uint8_t PriceTypeOf(const Chart& chart, const CLineGroup& group);
    void RebuildTree();
    void ShowDescriptions();
    HTREEITEM Insert(Item item, const std::string& text, HTREEITEM parent);
    Item SelectedItem() const;
    void ForGroupsInView(const std::function<bool(CLineGroup&)>& change); // it answers whether it has changed the group
    void OnTreeMenu(NMHDR&, LRESULT& taken);
    void OnTreeKey(NMHDR& notice, LRESULT& taken);
    void OnTreeDoubleClick(NMHDR&, LRESULT&) { PostMessage(WM_COMMAND, kPreferences); }
    void OnRemove();
    void OnEditLines(UINT command);
    void OnEditGroups();

    static constexpr UINT kPreferences = 1106;
    std::deque<Chart> m_charts;
    uint64_t m_removed = 0;   // when the last one was, as TickCount64() counts
    bool m_workspace = false; // all charts are listed
    CTreeCtrl* m_tree = nullptr;
    std::vector<Item> m_items;                                    // by their item data
    std::map<std::string, std::unique_ptr<Notation>> m_notations; // of the symbols that are listed
};

void FormatLineMenu(CMenu& menu, const std::string& symbol, const CLine& line); // fills in the captions of "Change All Lines"
