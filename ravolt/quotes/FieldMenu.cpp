#include "ravolt/quotes/FieldMenu.h"

#include "ECommon/Globals.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Menu.h"

namespace {

// In the order of FieldGroup.
constexpr const char* kHeadings[] = {"Instrument", "Prices",   "Trades",     "Bid/Ask",   "Recent Quotes", "Indicators", "Balance Sheet",
                                     "Corporate",  "Earnings", "Operations", "Ownership", "Performance",   "Position",   "Option"};

// Commands follow the ids, so that they mean the same whichever fields a menu offers.
constexpr FieldId kLowestId = Field::Comment5;

bool IsFundamental(FieldGroup group) { return group >= FieldGroup::BalanceSheet && group <= FieldGroup::Performance; }

int SetOf(const QuoteField& field) {
    if (IsCommentField(field.id)) return FieldMenu::kComments;
    if (field.group == FieldGroup::Position) return FieldMenu::kPositionFields;
    return field.group == FieldGroup::Option ? FieldMenu::kOptionFields : FieldMenu::kLiveFields;
}

CMenu* AppendPopup(CMenu& menu, const char* heading) {
    auto popup = std::make_unique<CMenu>();
    CMenu* appended = popup.get();
    popup->CreatePopupMenu();
    menu.AppendMenu(std::move(popup), heading);
    return appended;
}

} // namespace

const char* FieldGroupTitle(FieldGroup group) { return kHeadings[size_t(group)]; }

std::string FieldHint(FieldId field) {
    const QuoteField& row = FindQuoteField(field);
    return *row.meaning ? ColumnHint(row.name, row.meaning) : row.name;
}

std::string ColumnHint(const char* title, const char* meaning) { return *meaning ? Format("%s: %s", title, meaning) : ""; }

void FieldMenu::AppendTo(CMenu& menu, int fields, FieldId checked) const {
    CMenu *popup = nullptr, *fundamentals = nullptr;
    FieldGroup open{};
    for (const QuoteField* field : QuoteFields()) {
        if (!(fields & SetOf(*field)) || !IsQuoteFieldAvailable(field->id)) continue;
        FieldGroup group = field->group;
        // Without the server-defined returns, what is left of that group tells who owns the shares.
        if (group == FieldGroup::Performance && !Globals().m_LogonSettings.UseZentrik) group = FieldGroup::Ownership;
        if (!popup || group != open) {
            if (IsFundamental(group) && !fundamentals) fundamentals = AppendPopup(menu, "Fundamentals");
            popup = AppendPopup(IsFundamental(group) ? *fundamentals : menu, FieldGroupTitle(group));
            open = group;
        }
        const UINT command = IsServerDefinedQuoteField(field->id) ? firstServerCommand + UINT(field->id - Snap::FirstServerDefined)
                                                                  : firstCommand + UINT(field->id - kLowestId);
        UINT flags = field->id == checked ? MF_CHECKED : MF_UNCHECKED;
        if (field->flags & QuoteField::kNewMenuColumn && popup->GetMenuItemCount() > 0) flags |= MF_MENUBARBREAK;
        popup->AppendMenu(flags, command, *field->abbreviation ? Format("%s (%s)", field->name, field->abbreviation) : field->name);
    }
}

FieldId FieldMenu::FieldOf(UINT command) const {
    if (command >= firstServerCommand && command - firstServerCommand <= kLastServerDefinedField - Snap::FirstServerDefined)
        return FindQuoteField(FieldId(Snap::FirstServerDefined + (command - firstServerCommand))).id;
    if (command >= firstCommand && command - firstCommand < Snap::FirstServerDefined - kLowestId)
        return FindQuoteField(FieldId(kLowestId + int(command - firstCommand))).id;
    return Field::None;
}
