#include "ravolt/studies/StudySettings.h"

#include "ravolt/base/ReadableColor.h"
#include "ravolt/panes/ChartHost.h"

#include <algorithm>

StudySetting StudySetting::OnPage(DlgRow row) && {
    pageRow = std::move(row);
    return std::move(*this);
}

StudySetting StudySetting::NoDefault() && {
    hasDefault = false;
    return std::move(*this);
}

StudySetting StudySetting::LayoutOnly() && {
    layoutOnly = true;
    return std::move(*this);
}

StudySetting StudySetting::LikeChart(COLORREF ChartSettings::*color) && {
    chartColor = color;
    return std::move(*this);
}

void SettingTable::FindStoredMembers(const Fallbacks& fallbacks) {
    std::vector<StoredMember> layout, defaults;
    for (const StudySetting& row : m_rows) {
        if (row.place.path.empty()) continue;
        layout.push_back({row.place, row.member.field, row.inLayout.value_or(fallbacks.inLayout)});
        if (!row.layoutOnly) defaults.push_back({row.place, row.member.field, row.inDefaults.value_or(fallbacks.inDefaults)});
    }
    m_inLayout = StoredMembers(std::move(layout));
    m_inDefaults = StoredMembers(std::move(defaults), fallbacks.missingDefaults);
}

std::vector<DlgRow> SettingTable::DialogRows(bool ofDefaults, size_t page) const {
    std::vector<DlgRow> rows;
    for (const StudySetting& setting : m_rows)
        if (const auto& row = ofDefaults && setting.pageRow ? setting.pageRow : setting.member.row; row && setting.page == page)
            rows.push_back(*row);
    return rows;
}

void SettingTable::CopyDefaults(const StudySettings& from, StudySettings& to, size_t page) const {
    for (const StudySetting& row : m_rows)
        if (const DlgField& field = row.member.field; field && row.hasDefault && row.page == page)
            field.Set(to.Record(), field.Get(from.Record()));
}

static void HoldWithin(double low, double high, const DlgField& field, StudySettings& settings) {
    const DlgValue value = field.Get(settings.Record());
    const double number = field.IsReal() ? std::get<double>(value) : double(std::get<int64_t>(value));
    field.Set(settings.Record(), number >= low ? std::min(number, high) : low);
}

void SettingTable::HoldHiddenToLimits(StudySettings& settings) const {
    for (const StudySetting& setting : m_rows)
        if (const auto& row = setting.member.row; row && row->hidden && row->limited) HoldWithin(row->low, row->high, row->field, settings);
}

void SettingTable::HoldToLimits(StudySettings& settings) const {
    for (const StudySetting& setting : m_rows) {
        const auto &row = setting.member.row, &page = setting.pageRow;
        if (!row || !row->limited) continue;
        const DlgRow& other = page && page->limited ? *page : *row; // the sheet may take what the dialog refuses
        HoldWithin(std::min(row->low, other.low), std::max(row->high, other.high), row->field, settings);
    }
}

StudySettings SettingTable::WithScreenColors(const ChartSettings& chart, StudySettings settings) const {
    for (const StudySetting& setting : m_rows) {
        const auto& row = setting.member.row;
        if (!row || row->kind != DlgRow::kColour) continue;
        const auto colorOf = [&](const StudySettings& values) { return COLORREF(std::get<int64_t>(row->field.Get(values.Record()))); };
        const COLORREF factory = colorOf(m_factory), own = AdaptFactoryColor(colorOf(settings), factory, chart.m_crBack);
        const bool followsChart = setting.chartColor && colorOf(settings) == factory;
        row->field.Set(settings.Record(), int64_t(followsChart ? chart.*setting.chartColor : own));
    }
    return settings;
}
