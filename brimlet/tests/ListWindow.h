// The parts of an open headline window, as a test looks at them and works them.
#pragma once
#include "brimlet/base/commands.h"
#include "brimlet/list/HeaderView.h"
#include "brimlet/story/PreviewPane.h"
#include "brimlet/tests/RunningBrimlet.h"
#include "platform/ui/include/TestDriver.h"

template <class View> View* ViewOf(const CDocument& document) {
    for (CView* view : document.Views())
        if (auto* found = dynamic_cast<View*>(view)) return found;
    return nullptr;
}

inline void GiveCommand(UINT id) { AfxGetMainWnd()->SendMessage(WM_COMMAND, id); }

inline WebRecorder& PageOf(const CWnd& parent, UINT id) { return *dynamic_cast<CWebView&>(*parent.GetDlgItem(id)).Recorder(); }

struct ListWindow {
    using Texts = std::vector<std::string>;

    explicit ListWindow(CHeaderDoc* opened)
        : document(opened ? *opened : throw std::runtime_error("the list did not open")), view(*ViewOf<CHeaderView>(document)),
          table(view.Table()), pane(*ViewOf<CPreviewPane>(document)) {
        document.Frame()->MoveWindow(0, 0, 700, 450);
        view.Refresh();
    }

    Texts TextsOf(const std::vector<RowRange>& ranges) const {
        Texts texts;
        for (const RowRange& range : ranges)
            for (int row = range.first; row <= range.last; ++row) texts.push_back(TextAt(row));
        return texts;
    }
    std::string TextAt(int row) const { return table.Rows().Text(row, HeadlineField::Headline); }
    Texts Listed() const { return TextsOf({{0, table.GetItemCount() - 1}}); }
    Texts Selected() const { return TextsOf(table.GetSelection()); }
    Texts Marked(HeadlineField mark) const {
        Texts texts;
        for (int row = 0; row < table.GetItemCount(); ++row)
            if (table.Rows().Number(row, mark)) texts.push_back(TextAt(row));
        return texts;
    }

    [[nodiscard]] bool SoonHas(int rows) const {
        return Soon([&] { return table.GetItemCount() == rows; });
    }
    [[nodiscard]] bool SoonMarked(HeadlineField mark, const Texts& texts) const {
        return Soon([&] { return Marked(mark) == texts; });
    }

    void Mouse(const std::string& action, int row, int column = 2) const {
        CRect cell;
        table.GetSubItemRect(row, column, cell);
        drive::Mouse(table, action, cell.CenterPoint());
    }

    CHeaderDoc& document;
    CHeaderView& view;
    CHeadlineTable& table;
    CPreviewPane& pane;
};
