// The controls of a table of rows in a window: makes them, arranges them, moves their values and enables them. Dialogs, pages and bars
// of dialog rows have one each.
#pragma once
#include "platform/ui/dialogs/DlgColumns.h"
#include "platform/ui/include/Dialog.h"

#include <memory>
#include <span>
#include <vector>

class QGridLayout;
class QHBoxLayout;
class QWidget;

class DlgPanel {
public:
    DlgPanel(CWnd& host, std::span<const DlgRow> rows, void* record);
    ~DlgPanel();
    DlgPanel(const DlgPanel&) = delete;
    DlgPanel& operator=(const DlgPanel&) = delete;

    void Make();                                      // the host has its window
    CSize NaturalSize();                              // nothing is cut off; texts and entries may have come since
    void Arrange(CSize client, bool scrolls = false); // scrolls: where there is too little room for all
    void MakeBar();                                   // all in one line, for bars
    void WrapBar(int width);                          // in as many lines as that width asks for

    void Exchange(CDataExchange& dx);
    void TakeOver(const void* values); // into the record, all but the carried fields
    void UpdateEnabled();
    void Changed(UINT id); // a control has told something: others may depend on it
    CWnd* FirstFocus() const;
    UINT DefaultButton() const { return m_default; }

private:
    struct Field {
        const DlgRow* row;
        std::vector<CWnd*> controls; // several for radio buttons
        CWnd* First() const { return controls.empty() ? nullptr : controls[0]; }
    };
    struct Card; // where the next rows go

    template <class T, class... A> T& Own(A&&... a);
    CWnd& MakeControl(const DlgRow& row, bool inGrid);
    QWidget* MakeField(const DlgRow& row, bool inGrid); // with its spin, or all its radio buttons
    void AddRow(Card& card, size_t& at);
    void AddLine(Card& card, size_t& at, bool inGrid);
    void AddPushes(Card& card, size_t& at);
    void Place(const DlgRow& row);
    void FindDefault();
    void SortForExchange();
    void ExchangeField(CDataExchange& dx, const Field& field);
    int StateOf(UINT id, bool wantsIndex) const;
    const Field* FieldOf(UINT id) const;

    CWnd& m_host;
    std::span<const DlgRow> m_rows;
    void* m_record;
    std::vector<std::unique_ptr<CWnd>> m_owned;
    std::vector<Field> m_fields; // as in the table
    std::vector<size_t> m_order; // as they are exchanged
    DlgColumns m_columns;
    std::vector<QHBoxLayout*> m_barParts; // owned by their lines
    std::vector<size_t> m_barFirsts;      // the part with which each line begins
    UINT m_default = 0;
};
