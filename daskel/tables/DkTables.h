// The reference tables: services, real-time twins, exchanges, start-up symbols, options. Owned by the main window, which loads them at
// the start and whenever a table file has arrived.
#pragma once
#include "daskel/tables/AuthRtDel.h"
#include "daskel/tables/DkSpecs.h"
#include "daskel/tables/OptDb.h"

#include <span>

class CDkTables {
public:
    struct Service {
        std::string code, description;
        int number = 0, mask = 0;
    };
    static constexpr int kNewsServices = 1;

    void Load(); // also the names of exchanges, which the whole program uses (base/Exchanges)

    // Service entries are texts "NAME,NUMBER".
    void GetServiceEntries(int number, std::vector<std::string>& entries) const;
    void ReadServiceEntries(std::string_view flagsText, int group, std::vector<std::string>& entries) const; // of every flag "1"
    std::vector<int> GetServiceCodes(std::span<const std::string> names, int mask) const;
    static std::vector<int> GetProfileCodes(std::span<const std::string> entries);
    void AppendServiceCodes(std::string_view name, std::vector<int>& codes) const; // of a news service or an exchange
    const std::vector<Service>& Services() const { return m_services; }

    std::vector<std::string> GetStartupSymbols(int feedType) const;
    const CAuthRtDel& RealTimeCodes() const { return m_realTimeCodes; }
    const CDkSpecs& Specs() const { return m_specs; }
    const COptDb* GetOptDb() const { return m_options.IsLoaded() ? &m_options : nullptr; }
    bool HasOptions(std::string_view stock) const { return m_options.HasRoot(stock); }

private:
    void LoadServices(const std::string& path);
    void LoadStartupSymbols(const std::string& path);

    std::vector<Service> m_services;
    std::multimap<int, std::string> m_startupSymbols; // by feed type
    CAuthRtDel m_realTimeCodes;
    CDkSpecs m_specs;
    COptDb m_options;
};
