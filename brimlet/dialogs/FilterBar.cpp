#include "brimlet/dialogs/FilterBar.h"

#include "brimlet/base/NewsProgram.h"
#include "brimlet/base/commands.h"
#include "brimlet/dialogs/QueryControls.h"
#include "brimlet/dialogs/WordListDlg.h"
#include "brimlet/query/ItemName.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Letters.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/Edit.h"

using namespace dlg;
using Bar = CFilterBar;

constexpr int kIconSide = 16;

static std::unique_ptr<CWnd> MakeServiceList() { return std::make_unique<CComboBoxEx>(); }

static const DlgRow s_rows[] = {
    Choice(Bar::kSymbols, "&Symbol").Editable().Style(CBS_UPPERCASE).Size(130),
    Push(Bar::kSymbolList, "...").Size(kSmallButtonWidth),
    Push(Bar::kSymbolSearch, "").Size(kSmallButtonWidth),
    Line(""),
    Choice(Bar::kSource, "Se&rvice").Size(150),
    Line(""),
    Choice(Bar::kKeywords, "&Keyword").Editable().Size(140),
    Push(Bar::kKeywordList, "...").Size(kSmallButtonWidth),
    Line(""),
    CategoryRow(Bar::kCategory, "&Category").Size(140),
    Line(""),
    DaysBackRow(Bar::kDaysBack, "&Days Back").Size(60),
    Push(Bar::kGo, "Go").Style(BS_DEFPUSHBUTTON).Size(64),
    Custom(Bar::kService, MakeServiceList, "S&ource").Hidden(),
};

constexpr std::pair<UINT, QueryField> kFieldOfControl[] = {
    {Bar::kSymbols, QueryField::Symbol},    {Bar::kSource, QueryField::Source},     {Bar::kKeywords, QueryField::Keyword},
    {Bar::kCategory, QueryField::Category}, {Bar::kDaysBack, QueryField::DaysBack},
};

CFilterBar::CFilterBar() : m_values(FilterValuesOf({})) {
    m_values.service.clear(); // until the library has named its services
    for (const int notice : {CBN_EDITCHANGE, CBN_SELCHANGE}) OnControlRange(kSymbols, kDaysBack, notice, &CFilterBar::TakeValue);
    OnControlRange(kSymbols, kDaysBack, CBN_DROPDOWN, &CFilterBar::OnListOpens);
    OnControlRange(kSymbols, kDaysBack, CBN_CLOSEUP, &CFilterBar::OnListClosed);
    OnCommand(kSymbolList, &CFilterBar::OnSymbolList);
    OnCommand(kSymbolSearch, &CFilterBar::OnSymbolSearch);
    OnCommand(kKeywordList, &CFilterBar::OnKeywordList);
    OnCommand(kGo, &CFilterBar::OnGo);
    OnCommand(IDCANCEL, &CFilterBar::OnEscape);
}

CFilterBar::~CFilterBar() {
    if (m_server) m_server->RemoveServiceSink(*this);
}

bool CFilterBar::Create(CWnd& parent, CWnd& receiver) {
    if (!CDialogBar::Create(&parent, s_rows, nullptr, WS_CHILD | WS_VISIBLE | CBRS_TOP | CBRS_TOOLTIPS | CBRS_FLYBY, kId)) return false;
    m_receiver = &receiver;
    SetWindowText("Filter Bar");
    ShowPictures();
    m_serviceImages.Create(kIconSide, kIconSide);
    dynamic_cast<CComboBoxEx&>(ComboOf(*this, kService)).SetImageList(&m_serviceImages);

    m_server = GlimberApp()->Server();
    if (m_server) m_server->AddServiceSink(*this);
    for (const int32_t service : ServiceLists::Services()) AddService(service);
    ChooseService(ServiceLists::DefaultService());
    ShowValues();
    return true;
}

void CFilterBar::OnSysColorChange() {
    CDialogBar::OnSysColorChange();
    ShowPictures();
}

void CFilterBar::ShowPictures() {
    SetButtonPicture(*this, kSymbolSearch, "find");
    SetButtonPicture(*this, kGo, "go");
}

// ---- Services

void CFilterBar::OnGuiThread(std::function<void(CFilterBar&)> action) {
    PostFunction([self = std::weak_ptr(m_self), action = std::move(action)] {
        if (const auto bar = self.lock(); bar && (*bar)->m_hWnd) action(**bar);
    });
}

void CFilterBar::OnServiceAdded(int32_t service) {
    OnGuiThread([service](CFilterBar& bar) { bar.AddService(service); });
}

void CFilterBar::OnServiceRemoved(int32_t service) {
    OnGuiThread([service](CFilterBar& bar) { bar.RemoveService(service); });
}

void CFilterBar::OnServiceChanged(std::u16string_view name, QueryState state) {
    OnGuiThread([service = From16(name), state](CFilterBar& bar) {
        if (service != bar.m_values.service || std::exchange(bar.m_state, state) == state) return;
        if (state == QueryState::Connected) bar.FillLists();
    });
}

void CFilterBar::AddService(int32_t service) {
    const NewsServiceRecord* record = m_server->FindService(service);
    if (!record) return;
    RemoveService(service);
    const CBitmap* icon = LoadBitmap(record->icon, kIconSide);
    dynamic_cast<CComboBoxEx&>(ComboOf(*this, kService))
        .InsertItem(-1, From16(record->name), icon ? m_serviceImages.Add(*icon) : -1, WPARAM(service));
}

void CFilterBar::RemoveService(int32_t service) {
    CComboBox& services = ComboOf(*this, kService);
    for (int i = services.GetCount(); i-- > 0;)
        if (services.GetItemData(i) == WPARAM(service)) services.DeleteString(i);
}

void CFilterBar::ChooseService(const std::string& name) {
    CComboBox& services = ComboOf(*this, kService);
    services.SetCurSel(services.FindStringExact(-1, name));
    if (std::exchange(m_values.service, name) != name) FillLists();
}

void CFilterBar::FillLists() {
    const ServiceLists service(m_values.service);
    FillSources(ComboOf(*this, kSource), service);
    FillCategories(TreeOf(*this, kCategory), service);
    OnDropDown(kSymbols);
    OnDropDown(kKeywords);
}

// ---- Between values and controls

void CFilterBar::SetFilter(const FilterValues& values) {
    ChooseService(values.service);
    m_values = m_settled = values;
}

void CFilterBar::SelectSymbols() { SelectField(*this, kSymbols); }

void CFilterBar::TypeSymbol(UINT character) {
    if (!IsWindowVisible() || !GetDlgItem(kSymbols)->IsWindowEnabled()) return;
    m_values.symbol = Upper(LetterOf(character));
    SetDlgItemText(kSymbols, m_values.symbol);
    CComboBox& symbols = ComboOf(*this, kSymbols);
    symbols.SetFocus();
    symbols.SetEditSel(int(m_values.symbol.size()), int(m_values.symbol.size()));
}

void CFilterBar::ShowText(UINT id, const std::string& text) {
    CWnd& field = *GetDlgItem(id);
    if (field.GetWindowText() != text && !field.IsChild(GetFocus())) field.SetWindowText(text);
}

void CFilterBar::ShowValues() {
    const ServiceLists service(m_values.service);
    const auto enable = [this](UINT id, bool enabled) {
        if (GetDlgItem(id)->IsWindowEnabled() != enabled) GetDlgItem(id)->EnableWindow(enabled);
    };
    for (const auto& [id, field] : kFieldOfControl) enable(id, service.Supports(field));
    enable(kGo, service.Exists());

    ShowText(kSymbols, Upper(m_values.symbol));
    ShowText(kKeywords, TypedKeywords(m_values.keyword));
    ShowText(kDaysBack, std::to_string(m_values.daysBack));

    // A code that the service doesn't list would narrow the query unseen. Before it is connected, its lists aren't whole.
    const bool listsAreKnown = m_state == QueryState::Connected;
    CComboBox& sources = ComboOf(*this, kSource);
    if (!sources.GetDroppedState() && SelectedSource(sources) != m_values.source && !SelectSource(sources, m_values.source)
        && listsAreKnown) {
        m_values.source.clear();
        SelectSource(sources, "");
    }
    CComboTree& categories = TreeOf(*this, kCategory);
    if (!categories.GetDroppedState() && categories.GetSelectedData() != m_values.category && !categories.SelectByData(m_values.category)
        && listsAreKnown) {
        m_values.category.clear();
        categories.SelectByData("");
    }
}

void CFilterBar::TakeValue(UINT id) {
    switch (id) {
    case kSymbols: m_values.symbol = GetDlgItemText(id); break;
    case kKeywords: {
        const std::string before = std::exchange(m_values.keyword, KeywordsOfTyped(GetDlgItemText(id)));
        if (m_values.keyword != before && m_values.keyword.size() <= 1) KeywordOptions().ToSettings(); // one is typed anew
        break;
    }
    case kDaysBack: { // what is no number means the last one: with none, nothing would be found
        const std::string text = Trim(GetDlgItemText(id));
        m_values.daysBack = AllDigits(text) ? std::max(ParseInt(text), kLeastDaysBack) : m_settled.daysBack;
        break;
    }
    case kSource: m_values.source = SelectedSource(ComboOf(*this, id)).value_or(""); break;
    case kCategory: m_values.category = TreeOf(*this, id).GetSelectedData().value_or(""); break;
    case kService: ChooseService(GetDlgItemText(id)); break;
    }
}

void CFilterBar::OnDropDown(UINT id) {
    CComboBox& box = ComboOf(*this, id);
    if (id != kSource) return FillHistory(box, m_values.service, id == kSymbols ? HistoryField::Symbol : HistoryField::Keyword);
    FillSources(box, ServiceLists(m_values.service));
    if (!SelectSource(box, m_values.source)) box.SetCurSel(0);
    TakeValue(kSource);
}

// What is typed there takes the old text's place, though the list is still open.
void CFilterBar::OnListOpens(UINT id) {
    if (id <= kKeywords) OnDropDown(id);
    if (id == kSymbols || id == kKeywords || id == kDaysBack) ComboOf(*this, id).SetEditSel(0, -1);
}

void CFilterBar::OnListClosed(UINT id) { TypeBehindList(*this, id, kSymbols, kKeywords); }

// ---- Buttons. While a dialog is open, another program may close the window around this bar.
// Behind one that was cancelled he types on in its field, and on the button letters would act as with Alt.

// With the keys in the field, Enter is Go, and what is typed next replaces the choice.
void CFilterBar::TakeChosen(UINT id, const std::string& text) {
    (id == kSymbols ? m_settled.symbol : m_settled.keyword) = text;
    CComboBox& field = ComboOf(*this, id);
    field.SetWindowText(id == kSymbols ? text : TypedKeywords(text));
    field.SetFocus();
    field.SetEditSel(0, -1);
}

void CFilterBar::OnSymbolList() {
    const std::weak_ptr alive = m_self;
    SelectSymbols();
    CSymbolDlg dialog(m_values.service, m_values.symbol, this);
    if (dialog.DoModal() != IDOK || alive.expired()) return;
    TakeChosen(kSymbols, m_values.symbol = dialog.Words());
}

void CFilterBar::OnSymbolSearch() {
    const std::weak_ptr alive = m_self;
    SelectSymbols();
    std::string symbols = m_values.symbol;
    if (GlimberApp()->LookupSymbols(symbols) && !alive.expired()) TakeChosen(kSymbols, m_values.symbol = symbols);
}

void CFilterBar::OnKeywordList() {
    const std::weak_ptr alive = m_self;
    SelectField(*this, kKeywords);
    CKeywordDlg dialog(m_values.service, m_values.keyword, KeywordOptions::FromSettings(), this);
    if (dialog.DoModal() != IDOK || alive.expired()) return;
    TakeChosen(kKeywords, m_values.keyword = dialog.Words());
    dialog.Options().ToSettings();
}

void CFilterBar::OnGo() {
    ShowValues();
    for (const UINT id : {kSymbols, kKeywords, kDaysBack}) TakeValue(id); // the field with the focus may not have followed SetFilter
    SetDlgItemText(kDaysBack, std::to_string(m_values.daysBack));         // what is no number gives way to the one that is searched with
    if (auto* box = dynamic_cast<CEdit*>(GetFocus()); box && IsChild(box)) box->SetSel(0, -1); // what is typed next stands alone
    const FilterValues values = m_settled = m_values;
    const std::string itemName = ListItemName(BuildQueryText(values));
    if (!m_receiver->SendMessage(WM_OPEN_QUERY, WPARAM(&itemName))) return;
    AddToHistory(values.service, HistoryField::Symbol, values.symbol);
    AddToHistory(values.service, HistoryField::Keyword, values.keyword);
}

// What he has given up there would narrow the next search.
void CFilterBar::OnEscape() {
    const auto hasKeys = [this](UINT id) { return GetDlgItem(id)->IsChild(GetFocus()); };
    if (hasKeys(kSymbols)) m_values.symbol = m_settled.symbol;
    if (hasKeys(kKeywords)) m_values.keyword = m_settled.keyword;
    if (hasKeys(kDaysBack)) m_values.daysBack = m_settled.daysBack;
    m_receiver->SetFocus();
    ShowValues();
}
