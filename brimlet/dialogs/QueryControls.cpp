#include "brimlet/dialogs/QueryControls.h"

#include "outside/mardrel/QueryText.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Button.h"

DlgRow CategoryRow(UINT id, const std::string& label) {
    const auto make = [] { return std::make_unique<CComboTree>(); };
    return dlg::Custom(id, make, label);
}

DlgRow DaysBackRow(UINT id, const std::string& label) { return dlg::Choice(id, label, {}, {"1", "10", "30", "60", "90"}).Editable(); }

CComboBox& ComboOf(const CWnd& dialog, UINT id) { return dynamic_cast<CComboBox&>(*dialog.GetDlgItem(id)); }
CComboTree& TreeOf(const CWnd& dialog, UINT id) { return dynamic_cast<CComboTree&>(*dialog.GetDlgItem(id)); }

void SelectField(const CWnd& dialog, UINT id) {
    if (!dialog.IsWindowVisible() || !dialog.GetDlgItem(id)->IsWindowEnabled()) return;
    CComboBox& field = ComboOf(dialog, id);
    field.SetFocus();
    field.SetEditSel(0, -1);
}

// Behind a look into one a symbol or keyword is typed anew; elsewhere its letters would choose again. Tab leads on.
void TypeBehindList(const CWnd& dialog, UINT closed, UINT symbols, UINT keywords) {
    const CWnd *box = dialog.GetDlgItem(closed), *focus = CWnd::GetFocus();
    if (focus == box || box->IsChild(focus)) SelectField(dialog, closed == keywords ? keywords : symbols);
}

void SetButtonPicture(const CWnd& dialog, UINT id, const char* picture) {
    constexpr int kSide = 16;
    auto* button = dynamic_cast<CButton*>(dialog.GetDlgItem(id));
    if (const CBitmap* bitmap = LoadBitmap(picture, kSide); button && bitmap) button->SetBitmap(*bitmap);
}

std::string KeywordsOfTyped(const std::string& typed) {
    std::string keywords;
    bool inQuotes = false;
    for (const char c : typed) {
        if (c == '"') inQuotes = !inQuotes;
        keywords += c == '"' || (!inQuotes && kAfterSymbol.find(c) != kAfterSymbol.npos) ? ',' : c;
    }
    return WithCommas(ReadWordList(keywords, kAfterKeyword));
}

std::string TypedKeywords(const std::string& keywords) {
    std::vector<std::string> words = ReadWordList(keywords, kAfterKeyword);
    for (std::string& word : words)
        if (word.find_first_of(kAfterSymbol) != word.npos) word = '"' + word + '"';
    return WithCommas(words);
}

void FillHistory(CComboBox& box, const std::string& service, HistoryField field) {
    const std::string typed = box.GetWindowText();
    int start = 0, end = 0;
    box.GetEditSel(start, end);
    box.ResetContent();
    for (const std::string& kept : GetHistory(service, field)) {
        const std::string entry = field == HistoryField::Keyword ? TypedKeywords(kept) : kept;
        const int index = box.AddString(entry);
        if (entry == typed) box.SetCurSel(index);
    }
    box.SetWindowText(typed);
    box.SetEditSel(start, end);
}

void FillCategories(CComboTree& tree, const ServiceLists& service) {
    tree.DeleteAllItems();
    tree.SetDroppedWidth(kChoiceListWidth);
    for (const ServiceChoice& category : service.Categories())
        tree.InsertPath(category.name.empty() ? category.code : category.name, category.code);
}

void FillSources(CComboBox& box, const ServiceLists& service) {
    box.ResetContent();
    box.SetDroppedWidth(kChoiceListWidth);
    for (const ServiceChoice& source : service.Sources())
        box.AddString(Trim(source.code.empty() ? source.name : Format("%s (%s)", source.name, source.code)));
}

static std::string CodeOf(const std::string& entry) {
    const size_t open = entry.rfind('('), close = entry.find(')', open);
    return close == entry.npos ? "" : entry.substr(open + 1, close - open - 1);
}

std::optional<std::string> SelectedSource(const CComboBox& box) {
    if (box.GetCurSel() < 0) return {};
    return CodeOf(box.GetLBText(box.GetCurSel()));
}

bool SelectSource(CComboBox& box, const std::string& code) {
    for (int i = 0; i < box.GetCount(); ++i)
        if (CodeOf(box.GetLBText(i)) == code) return box.SetCurSel(i) >= 0;
    return false;
}
