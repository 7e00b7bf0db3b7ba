// The dialogs that edit the symbols and the keywords of a query as lists.
#pragma once
#include "brimlet/base/Settings.h"
#include "platform/ui/include/Dialog.h"

class CListCtrl;

class CWordListDlg : public CDialog {
public:
    enum Control : UINT { kEntry = 1014, kDelete = 1025, kList = 1026, kInsert = 1028 };

    const std::string& Words() const { return m_words; } // parted by commas

protected:
    CWordListDlg(UINT number, const std::string& title, HistoryField field, std::string service, std::string words, CWnd* parent);
    BOOL OnInitDialog() override;
    void UpdateButtons();

private:
    void OnOK() override;
    void OnInsert();
    void OnDelete();
    void OnDropDown();
    void OnListChanged(NMHDR&, LRESULT&) { UpdateButtons(); }
    void OnListKey(NMHDR& notice, LRESULT&);
    std::string_view Separators() const;
    CListCtrl& List() const;
    std::vector<std::string> ListedWords() const;

    HistoryField m_field;
    std::string m_service, m_words;
};

class CSymbolDlg : public CWordListDlg {
public:
    static constexpr UINT kNumber = 150, kSearch = 1032;
    CSymbolDlg(const std::string& service, const std::string& symbols, CWnd* parent);

private:
    BOOL OnInitDialog() override;
    void OnSearch();
};

struct KeywordOptions {
    bool caseSensitive = false, wholeWord = false, anyWord = false;

    static KeywordOptions FromSettings();
    void ToSettings() const;
};

class CKeywordDlg : public CWordListDlg {
public:
    static constexpr UINT kNumber = 156, kCaseSensitive = 1027, kWholeWord = 1029, kAnyWord = 1044, kAllWords = 1045;
    CKeywordDlg(const std::string& service, const std::string& keywords, KeywordOptions options, CWnd* parent);

    KeywordOptions Options() const { return m_options; }

private:
    KeywordOptions m_options;
};
