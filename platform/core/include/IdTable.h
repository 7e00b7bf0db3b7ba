// Hands out 32-bit numbers for live objects and never the same one twice. It stands wherever a number that means an object
// leaves the process or goes into a file. Not locked: its owner decides on threads.
#pragma once
#include <cstdint>
#include <unordered_map>

template <class T> class CIdTable {
public:
    uint32_t Add(T* object) {
        m_objects.emplace(++m_last, object);
        return m_last;
    }
    T* Find(uint32_t id) const {
        auto it = m_objects.find(id);
        return it == m_objects.end() ? nullptr : it->second;
    }
    void Remove(uint32_t id) { m_objects.erase(id); }

private:
    std::unordered_map<uint32_t, T*> m_objects;
    uint32_t m_last = 0;
};
