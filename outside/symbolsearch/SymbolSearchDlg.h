// A search field over the symbols that the market knows; several can be picked. The list is fetched while the dialog is open.
#pragma once
#include "platform/core/include/Threads.h"
#include "platform/ui/include/Dialog.h"

#include <optional>

class CListCtrl;

class SymbolSearchDlg : public CDialog {
public:
    explicit SymbolSearchDlg(CWnd* owner);
    ~SymbolSearchDlg() override;

    const std::vector<std::string>& Picked() const { return m_picked; }

private:
    struct Listed {
        std::string symbol, name;
    };
    static std::optional<std::vector<Listed>> Fetch(CWaitable& stop);

    BOOL PreTranslateMessage(MSG& message) override; // keys that move in the matches do so from the field too
    BOOL OnInitDialog() override;
    void OnOK() override;
    void OnFetched(std::optional<std::vector<Listed>> symbols);
    void ShowMatches();
    void OnSelectionChanged(NMHDR&, LRESULT&);
    void OnDoubleClick(NMHDR&, LRESULT&) { OnOK(); }
    CListCtrl& List() const;

    std::vector<Listed> m_symbols;
    std::vector<std::string> m_picked;
    const std::shared_ptr<SymbolSearchDlg*> m_self = std::make_shared<SymbolSearchDlg*>(this); // the answer may come after its end
    CEvent m_stop{true};
    CThread m_fetching;
};
