// The quotes or sets that one plug-in has handed out. What is given back stops at once and is deleted at the next pump, since it may be
// calling the listener that gives it back. When the manager stops, all are closed; they stay readable until their hosts give them back.
#pragma once
#include "quillmod/base/ManagerServices.h"

#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

// `T` is a quote, bar set or tick set whose Close() may be called more than once.
template <class T> class OwnedSets : private ILiveSet {
public:
    explicit OwnedSets(ManagerServices& manager) : m_manager(manager) {}
    OwnedSets(const OwnedSets&) = delete;
    OwnedSets& operator=(const OwnedSets&) = delete;
    ~OwnedSets() {
        m_manager.RemoveLiveSet(this);
        for (const ILock* face : Faces()) Release(face);
    }

    T* Add(std::unique_ptr<T> object, std::string key = "") {
        m_manager.AddLiveSet(this);
        CSingleLock lock(m_section);
        T* const added = object.get();
        m_entries.emplace(added, Entry{std::move(object), m_byKey.emplace(std::move(key), added)});
        return added;
    }

    T* Find(const ILock* face) const { // null for what belongs to somebody else
        CSingleLock lock(m_section);
        const auto found = m_entries.find(face);
        return found == m_entries.end() ? nullptr : found->second.object.get();
    }
    template <class Fits> T* FindByKey(std::string_view key, Fits fits) const { // the oldest that fits
        CSingleLock lock(m_section);
        for (auto [each, end] = m_byKey.equal_range(key); each != end; ++each)
            if (fits(*each->second)) return each->second;
        return nullptr;
    }
    T* FindOpen(std::string_view key) const { // one that a further subscriber can share
        return FindByKey(key, [](const T& object) { return !object.IsClosed(); });
    }

    void Release(const ILock* face) {
        CSingleLock lock(m_section);
        auto entry = m_entries.extract(face);
        if (!entry) return;
        m_byKey.erase(entry.mapped().key);
        lock.Unlock(); // closing takes the locks of the feeds
        entry.mapped().object->Close();
        m_manager.AddDeferredCall(std::make_unique<DeleteDeferredCall<T>>(std::move(entry.mapped().object)));
    }

private:
    using Keys = std::multimap<std::string, T*, std::less<>>;
    struct Entry {
        std::unique_ptr<T> object;
        typename Keys::iterator key;
    };

    std::vector<const ILock*> Faces() const {
        CSingleLock lock(m_section);
        std::vector<const ILock*> faces;
        for (const auto& [face, entry] : m_entries) faces.push_back(face);
        return faces;
    }
    void Close() override {
        for (const ILock* face : Faces())
            if (T* const object = Find(face)) object->Close(); // one may give back another
    }

    ManagerServices& m_manager;
    mutable CCriticalSection m_section;
    std::unordered_map<const ILock*, Entry> m_entries;
    Keys m_byKey;
};
