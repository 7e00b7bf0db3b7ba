// The switches that are known and where they are kept: below Software\Zentrik\LogCon of the user's registry, a key for each category and
// in it one for each filter. Switches that only the registry knows are listed too, for tools that change them.
#pragma once
#include "quillmod/base/AppSettings.h"
#include "quillmod/base/Logging.h"

class CInternalFilter : public ILoggingFilter {
public:
    explicit CInternalFilter(ILoggingFilter* wrapped) : m_wrapped(wrapped) {}
    CInternalFilter(std::string name, std::string displayName) : m_name(std::move(name)), m_displayName(std::move(displayName)) {}

    int IsEnabled() const override { return m_wrapped ? m_wrapped->IsEnabled() : m_enabled; }
    void SetEnabled(int on) override;
    const char* GetName() const override { return m_wrapped ? m_wrapped->GetName() : m_name.c_str(); }
    const char* GetDisplayName() const override { return m_wrapped ? m_wrapped->GetDisplayName() : m_displayName.c_str(); }
    bool Wraps(const ILoggingFilter* filter) const { return m_wrapped == filter; }

private:
    ILoggingFilter* m_wrapped = nullptr;
    std::string m_name, m_displayName;
    int m_enabled = 0;
};

class CInternalCategory : public ILoggingCategory {
public:
    explicit CInternalCategory(ILoggingCategory* wrapped) : m_wrapped(wrapped) {}
    CInternalCategory(std::string name, std::string displayName) : m_name(std::move(name)), m_displayName(std::move(displayName)) {}

    int IsEnabled() const override { return m_wrapped ? m_wrapped->IsEnabled() : m_enabled; }
    void SetEnabled(int on) override;
    const char* GetLogName() const override { return m_wrapped ? m_wrapped->GetLogName() : m_logName.c_str(); }
    const char* GetName() const override { return m_wrapped ? m_wrapped->GetName() : m_name.c_str(); }
    const char* GetDisplayName() const override { return m_wrapped ? m_wrapped->GetDisplayName() : m_displayName.c_str(); }
    void SetLogName(const char* name) override;
    int GetFilterCount() const override { return int(m_filters.size()); }
    ILoggingFilter* GetFilter(int index) const override;
    bool Wraps(const ILoggingCategory* category) const { return m_wrapped == category; }
    void AddFilter(ILoggingFilter* filter); // once
    void AddFilter(std::unique_ptr<CInternalFilter> filter) { m_filters.push_back(std::move(filter)); }

private:
    ILoggingCategory* m_wrapped = nullptr;
    std::string m_name, m_displayName, m_logName;
    int m_enabled = 0;
    std::vector<std::unique_ptr<CInternalFilter>> m_filters;
};

class CInternalLM : public ELoggingManager {
public:
    CInternalLM(); // reads the master switch
    void LogEvent(const char* origin, int line, int level, const std::string& message, const char* source) override;
    void RegisterFilter(ILoggingCategory* category, ILoggingFilter* filter) override;
    void SaveAll() override;
    void LoadAll() override;
    int GetCategoryCount() const override { return int(m_categories.size()); }
    ILoggingCategory* GetCategory(int index) const override;
    int GetFilterCount(const ILoggingCategory* category) const override { return category ? category->GetFilterCount() : 0; }
    ILoggingFilter* GetFilter(const ILoggingCategory* category, int index) const override;
    void Reload() override;
    int IsEnabled() const override { return m_enabled; }
    void SetSink(std::unique_ptr<IEventLogger> logger, int priority) override;
    void Log(const ILoggingFilter& source, const char* origin, int line, int level, const std::string& message) override;

private:
    void LoadFromRegistryAlone();

    CHKCUAppSettings m_settings{"Zentrik", "LogCon"};
    std::vector<std::unique_ptr<CInternalCategory>> m_categories;
    std::unique_ptr<IEventLogger> m_sink; // without one the lines go to standard output
    int m_sinkPriority = 0;
    bool m_enabled;
};
