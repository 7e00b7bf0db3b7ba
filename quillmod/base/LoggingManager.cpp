#include "quillmod/base/LoggingManager.h"

#include "platform/core/include/IniFile.h"

#include <algorithm>
#include <cstdio>

static constexpr char kFilterKey[] = "Filter";

static std::string FilterKey(const ILoggingCategory& category, const ILoggingFilter& filter) {
    return std::string(category.GetName()) + "\\" + kFilterKey + filter.GetName();
}

void CInternalFilter::SetEnabled(int on) {
    if (m_wrapped) m_wrapped->SetEnabled(on);
    m_enabled = on;
}

void CInternalCategory::SetEnabled(int on) {
    if (m_wrapped) m_wrapped->SetEnabled(on);
    m_enabled = on;
}

void CInternalCategory::SetLogName(const char* name) {
    if (m_wrapped) m_wrapped->SetLogName(name);
    m_logName = name;
}

ILoggingFilter* CInternalCategory::GetFilter(int index) const {
    return unsigned(index) < m_filters.size() ? m_filters[size_t(index)].get() : nullptr;
}

void CInternalCategory::AddFilter(ILoggingFilter* filter) {
    if (std::none_of(m_filters.begin(), m_filters.end(), [&](const auto& known) { return known->Wraps(filter); }))
        m_filters.push_back(std::make_unique<CInternalFilter>(filter));
}

CInternalLM::CInternalLM() {
    const std::string on = GetPrivateProfileString("LogCon", "Enabled", "", 0, "daskel.ini");
    m_enabled = !on.empty() && std::string_view("1TYty").find(on[0]) != std::string_view::npos;
}

void CInternalLM::LogEvent(const char*, int, int, const std::string& message, const char* source) {
    std::printf("%s::%s\n", source, message.c_str());
}

void CInternalLM::RegisterFilter(ILoggingCategory* category, ILoggingFilter* filter) {
    if (!category) return;
    auto known = std::find_if(m_categories.begin(), m_categories.end(), [&](const auto& entry) { return entry->Wraps(category); });
    if (known == m_categories.end()) known = m_categories.insert(known, std::make_unique<CInternalCategory>(category));
    if (filter) (*known)->AddFilter(filter);
}

void CInternalLM::SaveAll() {
    if (!m_enabled) return;
    for (const auto& category : m_categories) {
        m_settings.SetInt(category->GetName(), "Enabled", category->IsEnabled());
        for (int i = 0; const ILoggingFilter* filter = category->GetFilter(i); ++i)
            m_settings.SetInt(FilterKey(*category, *filter), "Enabled", filter->IsEnabled());
    }
}

void CInternalLM::LoadAll() {
    if (!m_enabled) return;
    if (m_categories.empty()) return LoadFromRegistryAlone();
    for (const auto& category : m_categories) {
        const std::string key = category->GetName();
        category->SetEnabled(m_settings.GetInt(key, "Enabled", 0));
        m_settings.SetString(key, "Name", category->GetDisplayName()); // the names are there for tools that list the switches
        m_settings.SetString(key, "LogName", category->GetLogName());
        for (int i = 0; ILoggingFilter* filter = category->GetFilter(i); ++i) {
            const std::string filterKey = FilterKey(*category, *filter);
            filter->SetEnabled(m_settings.GetInt(filterKey, "Enabled", 0));
            m_settings.SetString(filterKey, "Name", filter->GetDisplayName());
        }
    }
}

void CInternalLM::LoadFromRegistryAlone() {
    std::vector<std::string> keys;
    m_settings.EnumSubKeys("", keys);
    for (const std::string& key : keys) {
        auto category = std::make_unique<CInternalCategory>(key, m_settings.GetString(key, "Name", "<unknown>"));
        category->SetEnabled(m_settings.GetInt(key, "Enabled", 0));
        if (const std::string logName = m_settings.GetString(key, "LogName", ""); !logName.empty()) category->SetLogName(logName.c_str());
        std::vector<std::string> filterKeys;
        m_settings.EnumSubKeys(key, filterKeys);
        for (const std::string& filterKey : filterKeys) {
            if (!filterKey.starts_with(kFilterKey)) continue;
            const std::string path = key + "\\" + filterKey;
            auto filter =
                std::make_unique<CInternalFilter>(filterKey.substr(sizeof kFilterKey - 1), m_settings.GetString(path, "Name", "<unknown>"));
            filter->SetEnabled(m_settings.GetInt(path, "Enabled", 0));
            category->AddFilter(std::move(filter));
        }
        m_categories.push_back(std::move(category));
    }
}

ILoggingCategory* CInternalLM::GetCategory(int index) const {
    return unsigned(index) < m_categories.size() ? m_categories[size_t(index)].get() : nullptr;
}

ILoggingFilter* CInternalLM::GetFilter(const ILoggingCategory* category, int index) const {
    return category ? category->GetFilter(index) : nullptr;
}

void CInternalLM::Reload() {
    if (!m_enabled) return;
    m_categories.clear();
    LoadAll();
}

void CInternalLM::SetSink(std::unique_ptr<IEventLogger> logger, int priority) {
    if (priority <= m_sinkPriority) return;
    m_sink = std::move(logger);
    m_sinkPriority = priority;
}

void CInternalLM::Log(const ILoggingFilter& source, const char* origin, int line, int level, const std::string& message) {
    if (!source.IsEnabled()) return;
    IEventLogger& sink = m_sink ? *m_sink : *this;
    sink.LogEvent(origin, line, level, message, source.GetDisplayName());
}
