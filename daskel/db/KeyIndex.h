// Owned objects by their key text: a hash finds them, an ordered map walks them. Case counts.
#pragma once
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>

// The place of a walk is the last key that it met, so entries may come and go between two steps.
struct KeyCursor {
    std::string key;
    bool behind = false; // false: the entry with this key is still to come

    KeyCursor() = default;
    explicit KeyCursor(std::string_view firstKey) : key(firstKey) {}
};

template <class T> class KeyIndex {
public:
    // The entry as it is held; none when the key is empty or taken, and the object is then destroyed.
    T* Insert(std::string_view key, std::unique_ptr<T> object) {
        if (key.empty() || !object) return nullptr;
        const auto [at, added] = m_ordered.try_emplace(std::string(key), std::move(object));
        if (!added) return nullptr;
        m_hashed.emplace(at->first, at->second.get());
        return at->second.get();
    }

    T* Find(std::string_view key) const {
        const auto at = m_hashed.find(key);
        return at == m_hashed.end() ? nullptr : at->second;
    }

    // The next entry, whose key the cursor then holds; none at the end, or behind the last key with that prefix.
    T* Next(KeyCursor& cursor, std::string_view prefix = {}) const {
        auto at = cursor.behind ? m_ordered.upper_bound(cursor.key) : m_ordered.lower_bound(cursor.key);
        if (at != m_ordered.end() && at->first < prefix) at = m_ordered.lower_bound(prefix);
        if (at == m_ordered.end() || !at->first.starts_with(prefix)) return nullptr;
        cursor.key = at->first;
        cursor.behind = true;
        return at->second.get();
    }

    std::unique_ptr<T> Detach(std::string_view key) {
        const auto at = m_ordered.find(key);
        if (at == m_ordered.end()) return nullptr;
        std::unique_ptr<T> object = std::move(at->second);
        m_hashed.erase(at->first);
        m_ordered.erase(at);
        return object;
    }
    bool Remove(std::string_view key) { return Detach(key) != nullptr; }
    void Clear() {
        m_hashed.clear();
        m_ordered.clear();
    }

    size_t GetCount() const { return m_ordered.size(); }
    // Pairs of key and object, for walks that neither add nor remove.
    auto begin() const { return m_ordered.begin(); }
    auto end() const { return m_ordered.end(); }

private:
    std::map<std::string, std::unique_ptr<T>, std::less<>> m_ordered;
    std::unordered_map<std::string_view, T*> m_hashed; // its keys lie in the nodes of the map
};

class CDBBase;
using CABS = KeyIndex<CDBBase>;
template <class T> using CWBS = KeyIndex<T>;
