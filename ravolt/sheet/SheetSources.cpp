#include "ravolt/sheet/SheetSources.h"

#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/SymbolText.h"

#include <algorithm>

// ---- Hot lists

void HotListSource::Choose(const HotListChoice& choice) {
    m_choice = choice;
    Stop();
}

void HotListSource::Start() {
    if (!IsOn() || m_list.IsOpen() || !m_list.Open(m_choice.name)) return;
    if (!m_list.IsRequesting()) OnChange(); // another window has it already
}

void HotListSource::Stop() {
    m_list.Close();
    m_wrapper.SetFilter(m_choice.filter);
    m_serializer.Release();
    m_state = State::Shown;
}

void HotListSource::Reread() {
    if (m_list.IsOpen() && m_list.Count() > 0 && m_state == State::Shown) OnChange();
}

// While the service can't be asked, the sheet keeps its rows and what the user has entered there.
void HotListSource::OnChange() {
    if (m_list.IsRequesting()) return;
    m_state = State::Changed;
    m_wake();
}

std::vector<HotListEntry> HotListSource::ReadEntries() const {
    const int limit = Globals().m_nHotlistItems;
    std::vector<HotListEntry> entries;
    for (int row = 0; row < m_list.Count() && (limit < 1 || row < limit); ++row) {
        const std::string symbol = m_list.Text(row);
        if (std::string plain = Trim(symbol.substr(symbol.starts_with('='))); !plain.empty())
            entries.push_back({std::move(plain), m_list.Text(row, TopListSet::kValue)});
    }
    return entries;
}

bool HotListSource::IsHotListReady() {
    if (m_state == State::Changed) {
        // A filter needs the quotes of the whole list, so sheets take turns.
        if (m_choice.filter.IsActive() && !m_serializer.TryAcquire()) return false;
        m_wrapper.SetEntries(ReadEntries(), GetTickCount());
        m_state = State::Filtering;
    }
    return m_state == State::Filtering && m_wrapper.EvaluateFilters(GetTickCount());
}

void HotListSource::RebuildHotListRows(SheetRows& rows, COLORREF warningGround) {
    std::vector<SheetRows::Row> old = rows.TakeAll(), listed;
    for (const HotListEntry& entry : m_wrapper.Passing()) {
        const auto kept = std::ranges::find_if(old, [&](const auto& row) {
            return row && row->IsQuote()
                   && (row->m_hotListSymbol == entry.symbol
                       || (row->m_hotListSymbol.empty() && IsSameSymbol(row->GetExpr(true), entry.symbol)));
        });
        const bool isNew = kept == old.end();
        SheetRows::Row& row = listed.emplace_back(isNew ? rows.Make(entry.symbol) : std::move(*kept));
        if (isNew) row->m_hotListSymbol = entry.symbol;
        row->m_hotListRank = int(listed.size());
        row->m_hotListValue = entry.value;
    }
    if (listed.empty()) {
        const char* text = m_choice.filter.IsActive() ? " Filtered hot list contains no items" : " Hot list contains no items";
        SheetRows::Row& row = listed.emplace_back(rows.MakeDivider(text));
        row->m_hotListSymbol = text;
        row->m_colors.back = row->m_colors.empty = warningGround;
    }
    std::erase_if(old, [](const SheetRows::Row& row) { return !row || !row->OutlivesHotList(); });
    for (SheetRows::Row& row : old) {
        row->m_hotListRank = 0;
        listed.push_back(std::move(row));
    }
    rows.Assign(std::move(listed));
    m_serializer.Release();
    m_state = State::Shown;
}

std::string HotListSource::FilterDescription() const {
    return IsOn() && m_choice.filter.IsActive() ? m_choice.filter.BuildDescription() : "";
}

// ---- Symbol sets

static constexpr int kListComplete = 3;

void SymbolSetSource::Request(const std::string& expression) {
    Close();
    m_set = pArkwellClient ? pArkwellClient->CreateSymbolSet(expression.c_str()) : nullptr;
    if (!m_set) return OnChange(nullptr, kListComplete, 0, 0);
    m_set->SetSink(this);
    m_set->Init();
}

void SymbolSetSource::OnChange(SymbolSet*, int code, int32_t, int32_t) {
    if (code != kListComplete) return;
    m_ready = true;
    m_wake();
}

std::vector<std::string> SymbolSetSource::TakeTexts() {
    std::vector<std::string> texts;
    for (int32_t record = 0; m_set && record < int32_t(m_set->GetNSymbols()); ++record)
        if (const char* symbol = m_set->GetString(record, 0); symbol && *symbol) texts.emplace_back(symbol);
    Close();
    if (pArkwellClient) pArkwellClient->SetParam(Param::KeepIdleOperators, uintptr_t(1));
    return texts;
}

std::vector<SheetRows::Row> SymbolSetSource::TakeRows(SheetRows& maker) {
    std::vector<SheetRows::Row> rows;
    for (const std::string& text : TakeTexts())
        if (!text.starts_with(';')) rows.push_back(maker.Make(text));
    return rows;
}

void SymbolSetSource::Close() {
    m_ready = false;
    if (m_set) pArkwellClient->DeleteSymbolSet(std::exchange(m_set, nullptr));
}
