// The plug-ins that come with the library. They stand in the manager's lists from its first lookup until it stops, and live as long as
// the manager: hosts give back what they hold also after that.
#pragma once
#include "quillmod/include/Quillmod.h"

#include <memory>
#include <tuple>
#include <vector>

class ManagerServices;
class ContinuousContracts;

class BuiltInPlugins {
public:
    explicit BuiltInPlugins(ManagerServices& manager);
    ~BuiltInPlugins();

    void EnsurePlugins() { // those that the settings ask for, behind what the host has added
        if (!m_ensured) AddToLists();
    }
    void RemovePlugins();

    // Of those that stand in no list just now, and may still own what they handed out before.
    template <class Plugin, class Ask> bool AnyRetired(Ask ask) const {
        for (const Entry& entry : m_entries)
            if (Plugin* const plugin = std::get<Plugin*>(entry.faces); plugin && !entry.listed && ask(*plugin)) return true;
        return false;
    }

private:
    struct Entry {
        std::shared_ptr<void> owner;
        std::tuple<IQuotePlugin*, IBarSetPlugin*, ITicSetPlugin*> faces; // one of them
        bool listed = false;
    };
    struct Row;
    static const Row kRows[];

    template <class Plugin> static Entry Make(BuiltInPlugins& plugins);
    void AddToLists();

    ManagerServices& m_manager;
    std::unique_ptr<ContinuousContracts> m_contracts;
    std::vector<Entry> m_entries; // one for each row; empty until its setting is on
    bool m_ensured = false;
};
