#include "brimlet/dialogs/WordListDlg.h"

#include "brimlet/base/NewsProgram.h"
#include "brimlet/base/commands.h"
#include "brimlet/dialogs/QueryControls.h"
#include "outside/mardrel/QueryText.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/ListCtrl.h"

using namespace dlg;

constexpr int kEntryWidth = 220, kListWidth = 240, kListHeight = 170;

static std::vector<DlgRow> WordListRows(const std::string& heading, DWORD entryStyle, std::span<const DlgRow> besideEntry,
                                        std::span<const DlgRow> below) {
    std::vector<DlgRow> rows = {Group("Add"), Line(""),
                                Choice(CWordListDlg::kEntry, "").Editable().Style(entryStyle).Size(kEntryWidth).Focus()};
    rows.insert(rows.end(), besideEntry.begin(), besideEntry.end());
    rows.insert(rows.end(), {Push(CWordListDlg::kInsert, "&Insert"), Group("List"),
                             Table(CWordListDlg::kList, {heading}).Size(kListWidth, kListHeight), Push(CWordListDlg::kDelete, "&Delete")});
    rows.insert(rows.end(), below.begin(), below.end());
    rows.insert(rows.end(), {Buttons(DlgRow::kBottom), Push(IDOK, "&OK"), Push(IDCANCEL, "Cancel")});
    return rows;
}

CWordListDlg::CWordListDlg(UINT number, const std::string& title, HistoryField field, std::string service, std::string words, CWnd* parent)
    : CDialog(number, title, {}, nullptr, parent), m_field(field), m_service(std::move(service)), m_words(std::move(words)) {
    m_helpContext = kHelpContext;
    OnCommand(kInsert, &CWordListDlg::OnInsert);
    OnCommand(kDelete, &CWordListDlg::OnDelete);
    OnControl(kEntry, CBN_EDITCHANGE, &CWordListDlg::UpdateButtons);
    OnControl(kEntry, CBN_SELCHANGE, &CWordListDlg::UpdateButtons);
    OnControl(kEntry, CBN_DROPDOWN, &CWordListDlg::OnDropDown);
    OnNotify(kList, LVN_ITEMCHANGED, &CWordListDlg::OnListChanged);
    OnNotify(kList, LVN_KEYDOWN, &CWordListDlg::OnListKey);
}

std::string_view CWordListDlg::Separators() const { return m_field == HistoryField::Symbol ? kAfterSymbol : kAfterKeyword; }
CListCtrl& CWordListDlg::List() const { return dynamic_cast<CListCtrl&>(*GetDlgItem(kList)); }

std::vector<std::string> CWordListDlg::ListedWords() const {
    std::vector<std::string> words;
    for (int i = 0; i < List().GetItemCount(); ++i) words.push_back(List().GetItemText(i));
    return words;
}

BOOL CWordListDlg::OnInitDialog() {
    CDialog::OnInitDialog();
    for (const std::string& word : ReadWordList(m_words, Separators())) List().InsertItem(List().GetItemCount(), word);
    UpdateButtons();
    return TRUE;
}

// Enter inserts what is typed, and ends the dialog when nothing is.
void CWordListDlg::UpdateButtons() {
    const bool typed = !GetDlgItemText(kEntry).empty();
    GetDlgItem(kInsert)->EnableWindow(typed);
    GetDlgItem(kDelete)->EnableWindow(List().GetSelectedCount() > 0);
    SetDefID(typed ? UINT(kInsert) : UINT(IDOK));
}

void CWordListDlg::OnDropDown() { FillHistory(ComboOf(*this, kEntry), m_service, m_field); }

void CWordListDlg::OnInsert() {
    const std::vector<std::string> listed = ListedWords();
    std::set<std::string> known(listed.begin(), listed.end());
    const std::string typed = GetDlgItemText(kEntry);
    for (const std::string& word : ReadWordList(m_field == HistoryField::Keyword ? KeywordsOfTyped(typed) : typed, Separators())) {
        if (!known.insert(word).second) continue;
        List().EnsureVisible(List().InsertItem(List().GetItemCount(), word));
        AddToHistory(m_service, m_field, word);
    }
    ComboOf(*this, kEntry).SetCurSel(-1);
    GotoDlgCtrl(GetDlgItem(kEntry));
    UpdateButtons();
}

void CWordListDlg::OnDelete() {
    const std::vector<RowRange> chosen = List().GetSelection();
    for (auto range = chosen.rbegin(); range != chosen.rend(); ++range)
        for (int row = range->last; row >= range->first; --row) List().DeleteItem(row);
    List().SetSelection({}, -1);
    GotoDlgCtrl(&List());
    UpdateButtons();
}

void CWordListDlg::OnListKey(NMHDR& notice, LRESULT&) {
    if (static_cast<NMKEYDOWN&>(notice).wVKey == VK_DELETE) OnDelete();
}

// What still stands in the field counts too.
void CWordListDlg::OnOK() {
    OnInsert();
    m_words = WithCommas(ListedWords());
    CDialog::OnOK();
}

// ---- Symbols

CSymbolDlg::CSymbolDlg(const std::string& service, const std::string& symbols, CWnd* parent)
    : CWordListDlg(kNumber, "Select Symbols", HistoryField::Symbol, service, symbols, parent) {
    static const DlgRow search[] = {Push(kSearch, "").Size(kSmallButtonWidth)};
    static const std::vector<DlgRow> rows = WordListRows("Symbol", CBS_UPPERCASE, search, {});
    SetRows(rows, nullptr);
    OnCommand(kSearch, &CSymbolDlg::OnSearch);
}

BOOL CSymbolDlg::OnInitDialog() {
    SetButtonPicture(*this, kSearch, "find");
    return CWordListDlg::OnInitDialog();
}

void CSymbolDlg::OnSearch() {
    std::string symbols = GetDlgItemText(kEntry);
    if (!GlimberApp()->LookupSymbols(symbols)) return;
    SetDlgItemText(kEntry, symbols);
    GotoDlgCtrl(GetDlgItem(kEntry));
    UpdateButtons();
}

// ---- Keywords

KeywordOptions KeywordOptions::FromSettings() {
    return {.caseSensitive = GetSettingInt(SettingId::CaseSensitive) != 0,
            .wholeWord = GetSettingInt(SettingId::WholeWord) != 0,
            .anyWord = GetSettingInt(SettingId::AnyKeyword) != 0};
}

void KeywordOptions::ToSettings() const {
    SetSettingInt(SettingId::AnyKeyword, anyWord);
    SetSettingInt(SettingId::WholeWord, wholeWord);
    SetSettingInt(SettingId::CaseSensitive, caseSensitive);
}

CKeywordDlg::CKeywordDlg(const std::string& service, const std::string& keywords, KeywordOptions options, CWnd* parent)
    : CWordListDlg(kNumber, "Select Keywords", HistoryField::Keyword, service, keywords, parent), m_options(options) {
    static const DlgRow matching[] = {
        Group("Match"),
        Radio(&KeywordOptions::anyWord, {{kAllWords, "All of these words"}, {kAnyWord, "Any of these words"}}),
        Line(""),
        Check(kCaseSensitive, "&Case Sensitive", &KeywordOptions::caseSensitive),
        Check(kWholeWord, "&Whole Word", &KeywordOptions::wholeWord),
    };
    static const std::vector<DlgRow> rows = WordListRows("Keyword", 0, {}, matching);
    SetRows(rows, &m_options);
}
