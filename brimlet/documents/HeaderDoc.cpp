#include "brimlet/documents/HeaderDoc.h"

#include "brimlet/base/NewsProgram.h"
#include "brimlet/documents/DocumentSettings.h"
#include "brimlet/documents/GlimberDocManager.h"
#include "brimlet/query/ServiceLists.h"
#include "outside/mardrel/QueryText.h"
#include "platform/core/include/Archive.h"

bool CHeaderDoc::MatchItemName(const ItemName& name) const {
    constexpr QueryField kCompared[] = {QueryField::Symbol, QueryField::Source, QueryField::Service, QueryField::Keyword,
                                        QueryField::Category};
    const QueryFields own = Fields(), other = QueryFields(name.queryText).Normalized(); // all headlines have no symbol
    return !name.story && std::ranges::all_of(kCompared, [&](QueryField field) { return own.Text(field) == other.Text(field); });
}

bool CHeaderDoc::LoadQueryText(const std::string& itemName) {
    const auto name = ItemName::Parse(itemName);
    if (!name || name->story) return false;
    QueryFields wanted(name->queryText);
    const QueryFields own = Fields();
    if (wanted.Flag(QueryField::All) && own.Flag(QueryField::All)) // in the morning fewer hours would trade a full list for an empty one
        wanted.Set(QueryField::HoursBack, std::max(wanted.Number(QueryField::HoursBack), own.Number(QueryField::HoursBack)));
    const std::string before = Link().Text();
    const int32_t listed = Link().Count();
    const bool lacksOlder = !listed || (Link().Omitted() && listed < own.Number(QueryField::Max)); // some were deleted since
    if (!SetQueryText(wanted.ToText())) return false;
    if (lacksOlder && Link().Text() == before && !Link().SetText(before)) return false;
    if (IsEmbedded()) return true;
    const FilterValues values = FilterValuesOf(Fields());
    SetSettingInt(SettingId::DaysBack, values.daysBack);
    SetSettingText(SettingId::Symbol, values.symbol);
    SetSettingText(SettingId::Keyword, values.keyword);
    SetSettingText(SettingId::Source, values.source);
    SetSettingText(SettingId::Category, values.category);
    return true;
}

// A query keeps the maximum that was set when it was asked, and no page shows it: the open lists would never grow.
void CHeaderDoc::OnSettingChanged(SettingId id) {
    CGlimberDoc::OnSettingChanged(id);
    if (id != SettingId::Limit || IsEmbedded() || Link().Text().empty()) return;
    QueryFields fields = Fields();
    fields.Set(QueryField::Max, GetSettingInt(id));
    SetQueryText(fields.ToText());
}

void CHeaderDoc::Load(CArchive& archive) {
    const std::string text = ReadQueryTextFrom(archive);
    if (text.empty()) { // an object that was saved before it had a query
        const int32_t before = Link().Count();
        Link().Close();
        OnPropertyChanged(QueryProperty::Count, before, 0);
    } else if (!SetQueryText(text)) {
        throw CFileException{kFileOk};
    }
}

// The bar doesn't show the switches, and a search that finds nothing has to tell why.
static std::string KeywordsWithSwitches(const QueryFields& fields) {
    std::string switches;
    const bool several = ReadWordList(fields.Text(QueryField::Keyword), kAfterKeyword).size() > 1;
    for (const auto& [field, name] : {std::pair(QueryField::AnyKeyword, "Any Word"),
                                      {QueryField::CaseSensitive, "Case Sensitive"},
                                      {QueryField::WholeWord, "Whole Word"}})
        if (fields.Flag(field) && (several || field != QueryField::AnyKeyword))
            switches += (switches.empty() ? "" : ", ") + std::string(name);
    return fields.Text(QueryField::Keyword) + (switches.empty() ? "" : " (" + switches + ")");
}

std::string CHeaderDoc::MakeTitle() const {
    const QueryFields fields = Fields();
    const FilterValues values = FilterValuesOf(fields);
    const ServiceLists service(values.service);
    std::string title = values.service + ": ";
    if (fields.Flag(QueryField::All)) {
        title += "All Headlines";
    } else {
        if (!values.symbol.empty()) title += values.symbol + ", ";
        title += service.DisplayName(QueryField::Source, values.source);
        if (!values.source.empty()) title += " (" + values.source + ")";
        title += ", " + service.DisplayName(QueryField::Category, values.category);
        if (!values.keyword.empty()) title += ", " + KeywordsWithSwitches(fields);
    }
    // A new list takes over which headlines the last one showed, and its order. Scripts read the count at the title's end.
    const std::string marks = IsEmbedded() ? "" : Options().ShownMarks(), order = IsEmbedded() ? "" : Options().ShownOrder();
    const int listed = marks.empty() ? Link().Count() : FirstList()->ListedCount(), all = Link().Count() + Link().Omitted();
    title += Format(" - %d", listed);
    if (listed < all) title += Format(" of %d", all);
    if (!marks.empty()) title += ", only " + marks;
    return order.empty() ? title : title + ", " + order;
}

void CHeaderDoc::OnPropertyChanged(QueryProperty property, const CVariant& before, const CVariant& now) {
    if (property == QueryProperty::Count) UpdateTitle(); // first: a script reads it as soon as it hears of the headlines
    CGlimberDoc::OnPropertyChanged(property, before, now);
}

bool CHeaderDoc::HasStoriesInOneWindow() const { return GetDocSettingInt(this, SettingId::SinglePreview) && !IsEmbedded(); }

void CHeaderDoc::OpenHeadline(const std::string& itemName) {
    if (!HasStoriesInOneWindow() || !GlimberApp()->Documents().LoadIntoLast(CGlimberDocTemplate::Kind::Preview, itemName))
        CGlimberDoc::OpenHeadline(itemName);
}

void CHeaderDoc::ShowHeadlineInView(CView& list, int32_t headline) {
    const HWND window = list.m_hWnd;
    if (TellClient(ClientEvent::Alert, HeadlineItemName(headline)).ToBool() == true || !IsWindow(window)) return;
    BringForward();
    auto* headlines = dynamic_cast<HeadlineList*>(&list);
    if (!headlines) return;
    const bool isListed = headlines->SelectHeadline(headline, true) >= 0; // else the display filter hides it
    if (isListed && !HasStoriesInOneWindow()) return;                     // the story stands below the list
    const auto present = OpenHeadlineCursor(headline);                    // a deleted one is gone
    if (present && present->RowCount() > 0) OpenHeadline(HeadlineItemName(headline));
}

void CHeaderDoc::RaiseAlert(CView& list, NewsCursor& headlines) {
    if (GetDocSettingInt(this, SettingId::SoundOnAlert) && !PlaySound("MailBeep")) MessageBeep();
    GlimberApp()->ShowAlert(list, headlines);
}

HeadlineList* CHeaderDoc::FirstList() const {
    for (CView* view : Views())
        if (auto* list = dynamic_cast<HeadlineList*>(view)) return list;
    return nullptr;
}

bool CHeaderDoc::IsAlertEnabled() const { return FirstList() && FirstList()->IsAlertEnabled(); }

void CHeaderDoc::SetAlertEnabled(bool enabled) {
    if (HeadlineList* list = FirstList()) list->SetAlertEnabled(enabled);
}

ListOptions CHeaderDoc::Options() const { return FirstList() ? FirstList()->Options() : ListOptions(); }

void CHeaderDoc::SetOptions(const ListOptions& options) {
    if (HeadlineList* list = FirstList()) list->SetOptions(options);
}
