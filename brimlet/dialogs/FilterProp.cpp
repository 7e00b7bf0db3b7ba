#include "brimlet/dialogs/FilterProp.h"

#include "brimlet/base/NewsProgram.h"
#include "brimlet/dialogs/NumberChoice.h"
#include "brimlet/dialogs/PageSheet.h"
#include "brimlet/dialogs/QueryControls.h"
#include "brimlet/documents/GlimberDocManager.h"
#include "brimlet/documents/HeaderDoc.h"
#include "platform/ui/include/Activity.h"

using namespace dlg;
using Page = CFilterProp;

constexpr int kFieldWidth = 260, kDaysWidth = 112;

static const DlgRow s_rows[] = {
    Radio(&Page::Values::custom, {{Page::kAllHeadlines, "&All Headlines"}, {Page::kCustomSearch, "C&ustom Search"}}),
    Text(Page::kName, "Query Name").Hidden(),
    Group("Search"),
    Line("&Symbol"),
    Choice(Page::kSymbols, "").Editable().Style(CBS_UPPERCASE).Size(kFieldWidth).Focus(),
    Push(Page::kSymbolList, "...").Size(kSmallButtonWidth),
    Push(Page::kSymbolSearch, "").Size(kSmallButtonWidth),
    Line("S&ervice"),
    Choice(Page::kSource, "").Size(kFieldWidth),
    Line("Cate&gory"),
    CategoryRow(Page::kCategory, "").Size(kFieldWidth),
    Line("&Keyword"),
    Choice(Page::kKeywords, "").Editable().Size(kFieldWidth),
    Push(Page::kKeywordList, "...").Size(kSmallButtonWidth),
    Line(" "),
    Radio(&Page::Values::anyWord, {{Page::kAllWords, "All of these words"}, {Page::kAnyWord, "Any of these words"}}),
    Line(" "),
    Check(Page::kCaseSensitive, "&Case Sensitive", &Page::Values::caseSensitive),
    Check(Page::kWholeWord, "&Whole Word", &Page::Values::wholeWord),
    Group("History and Alert"),
    DaysBackRow(Page::kDaysBack, "Da&ys Back").Size(kDaysWidth),
    Check(Page::kAlert, "Ena&ble Alert", &Page::Values::alert),
    LimitRow(Page::kMaximum, "Maximum").Hidden(),
    Push(Page::kDefault, "&Default").Hidden(),
};

static constexpr struct {
    UINT id;
    bool onlyInCustomSearch;
    std::optional<QueryField> supported; // by the service
} kEnabling[] = {
    {Page::kSymbols, true, QueryField::Symbol},
    {Page::kSymbolList, true},
    {Page::kSymbolSearch, true},
    {Page::kSource, true, QueryField::Source},
    {Page::kCategory, true, QueryField::Category},
    {Page::kKeywords, true, QueryField::Keyword},
    {Page::kKeywordList, true},
    {Page::kAllWords, true},
    {Page::kAnyWord, true},
    {Page::kCaseSensitive, true, QueryField::CaseSensitive},
    {Page::kWholeWord, true, QueryField::WholeWord},
    {Page::kDaysBack, false, QueryField::DaysBack},
    {Page::kMaximum, false, QueryField::Max},
    {Page::kAllHeadlines, false, QueryField::All},
};

void ShowQuerySheet(CHeaderDoc* document) {
    CFilterProp page(document);
    ShowPageInSheet(document ? "Edit Query" : "New Query", page, document ? document->Frame() : nullptr);
    // The sheet gives the keys back to the list that had them, which may lie below the new one.
    auto* main = dynamic_cast<CFrameWnd*>(AfxGetMainWnd());
    const CFrameWnd* top = main && !document ? main->GetActiveFrame() : nullptr;
    if (top && top->GetActiveView()) top->GetActiveView()->SetFocus();
}

CFilterProp::CFilterProp(CHeaderDoc* document) : CPropertyPage(kNumber, "Query", s_rows, &m_values), m_document(document) {
    const QueryFields fields = document ? document->Fields() : QueryFields();
    m_values.filter = FilterValuesOf(fields);
    m_values.caseSensitive = fields.Flag(QueryField::CaseSensitive);
    m_values.wholeWord = fields.Flag(QueryField::WholeWord);
    m_values.anyWord = fields.Flag(QueryField::AnyKeyword);
    m_values.custom = !fields.Flag(QueryField::All);
    m_values.maximum = fields.Number(QueryField::Max);
    m_values.alert = document ? document->IsAlertEnabled() : GetSettingInt(SettingId::AlertEnabled) != 0;

    OnCommandRange(kAllHeadlines, kCustomSearch, &CFilterProp::OnKindChosen);
    for (const UINT id : {kSymbols, kKeywords}) OnControlRange(id, id, CBN_DROPDOWN, &CFilterProp::OnDropDown);
    OnControlRange(kSymbols, kCategory, CBN_CLOSEUP, &CFilterProp::OnListClosed);
    OnCommand(kSymbolList, &CFilterProp::OnSymbolList);
    OnCommand(kSymbolSearch, &CFilterProp::OnSymbolSearch);
    OnCommand(kKeywordList, &CFilterProp::OnKeywordList);
    OnCommand(kDefault, &CFilterProp::OnDefault);
}

BOOL CFilterProp::OnInitDialog() {
    const ServiceLists service(m_values.filter.service);
    FillSources(ComboOf(*this, kSource), service);
    FillCategories(TreeOf(*this, kCategory), service);
    OnDropDown(kSymbols);
    OnDropDown(kKeywords);
    SetButtonPicture(*this, kSymbolSearch, "find");
    CPropertyPage::OnInitDialog();
    EnableControls();
    return TRUE;
}

// The field shows capitals. Symbols that nobody has changed keep their letters, so that the list stays as it is.
static void DDX_Capitals(CDataExchange& dx, UINT id, std::string& words) {
    std::string shown = words;
    DDX_Text(dx, id, shown);
    if (CompareNoCase(shown, words) != 0) words = shown;
}

void CFilterProp::DoDataExchange(CDataExchange& dx) {
    CPropertyPage::DoDataExchange(dx);
    FilterValues& filter = m_values.filter;
    DDX_Capitals(dx, kSymbols, filter.symbol);
    std::string keywords = TypedKeywords(filter.keyword);
    DDX_Text(dx, kKeywords, keywords); // may be searched for with their capitals
    filter.keyword = KeywordsOfTyped(keywords);
    DDX_NumberChoice(dx, kDaysBack, filter.daysBack);
    DDX_LimitChoice(dx, kMaximum, m_values.maximum);
    if (dx.m_bSaveAndValidate) {
        filter.daysBack = std::max(filter.daysBack, kLeastDaysBack);
        // A code that isn't listed, as before the service is connected, stays.
        filter.source = SelectedSource(ComboOf(*this, kSource)).value_or(filter.source);
        filter.category = TreeOf(*this, kCategory).GetSelectedData().value_or(filter.category);
    } else {
        SelectSource(ComboOf(*this, kSource), filter.source);
        TreeOf(*this, kCategory).SelectByData(filter.category);
    }
}

void CFilterProp::EnableControls() {
    const ServiceLists service(m_values.filter.service);
    const bool custom = IsDlgButtonChecked(kCustomSearch);
    for (const auto& row : kEnabling)
        GetDlgItem(row.id)->EnableWindow((custom || !row.onlyInCustomSearch) && (!row.supported || service.Supports(*row.supported)));
}

// Behind a click there a symbol is typed, whose letters would press buttons. With the arrows he may go on to the next one.
void CFilterProp::OnKindChosen() {
    EnableControls();
    if (IsDlgButtonChecked(kCustomSearch) && IsHandOnMouse()) GotoDlgCtrl(GetDlgItem(kSymbols));
}

BOOL CFilterProp::OnCommandNotice(UINT id, int code, CWnd* control) {
    if (IsChangeOfValue(control, code)) SetModified();
    return CPropertyPage::OnCommandNotice(id, code, control);
}

// With the keys in the field, Enter is OK.
void CFilterProp::ShowChosen(UINT field) {
    UpdateData(FALSE);
    SetModified();
    GotoDlgCtrl(GetDlgItem(field));
}

void CFilterProp::OnDropDown(UINT id) {
    FillHistory(ComboOf(*this, id), m_values.filter.service, id == kSymbols ? HistoryField::Symbol : HistoryField::Keyword);
}

// With the keys he goes on from a service or category by Tab.
void CFilterProp::OnListClosed(UINT id) {
    if (id == kSymbols || id == kKeywords || IsHandOnMouse()) TypeBehindList(*this, id, kSymbols, kKeywords);
}

void CFilterProp::OnSymbolList() {
    UpdateData();
    CSymbolDlg dialog(m_values.filter.service, m_values.filter.symbol, this);
    if (dialog.DoModal() != IDOK) return;
    m_values.filter.symbol = dialog.Words();
    ShowChosen(kSymbols);
}

void CFilterProp::OnSymbolSearch() {
    UpdateData();
    if (GlimberApp()->LookupSymbols(m_values.filter.symbol)) ShowChosen(kSymbols);
}

void CFilterProp::OnKeywordList() {
    UpdateData();
    CKeywordDlg dialog(m_values.filter.service, m_values.filter.keyword, m_values, this);
    if (dialog.DoModal() != IDOK) return;
    m_values.filter.keyword = dialog.Words();
    static_cast<KeywordOptions&>(m_values) = dialog.Options();
    ShowChosen(kKeywords);
}

void CFilterProp::OnDefault() {
    UpdateData();
    SetSettingInt(SettingId::DaysBack, m_values.filter.daysBack);
    SetSettingInt(SettingId::Limit, m_values.maximum);
}

std::string CFilterProp::QueryText() const {
    QueryFields fields(BuildQueryText(m_values.filter));
    fields.Set(QueryField::CaseSensitive, m_values.caseSensitive);
    fields.Set(QueryField::WholeWord, m_values.wholeWord);
    fields.Set(QueryField::AnyKeyword, m_values.anyWord);
    fields.Set(QueryField::Max, m_values.maximum);
    fields.Set(QueryField::All, !m_values.custom);
    if (m_document) fields.Set(QueryField::HoursBack, m_document->Fields().Number(QueryField::HoursBack)); // no row shows them
    return fields.ToText();
}

BOOL CFilterProp::OnApply() {
    CGlimberDocManager& documents = GlimberApp()->Documents();
    if (!std::ranges::count(documents.AllDocuments(), m_document)) m_document = nullptr; // another program may have released it
    if (m_document)
        m_document->SetQueryText(QueryText());
    else if (GlimberApp()->IsUserInControl())
        m_document = dynamic_cast<CHeaderDoc*>(documents.OpenDocumentFile(ListItemName(QueryText())));
    if (!m_document) return TRUE;
    m_document->SetAlertEnabled(m_values.alert);
    AddToHistory(m_values.filter.service, HistoryField::Symbol, m_values.filter.symbol);
    AddToHistory(m_values.filter.service, HistoryField::Keyword, m_values.filter.keyword);
    return TRUE;
}
