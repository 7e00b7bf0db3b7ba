// The adapters of one family by their key. All maps together are what the session's refreshes, halts, dumps and closing go through.
#pragma once
#include "client/bridge/MyListenerBase.h"

#include <functional>
#include <memory>
#include <unordered_map>
#include <unordered_set>

class ListenerMap {
public:
    ListenerMap(const char* title, bool haltsDepth); // joins All()
    virtual ~ListenerMap();
    ListenerMap(const ListenerMap&) = delete;
    ListenerMap& operator=(const ListenerMap&) = delete;
    static const std::vector<ListenerMap*>& All();
    static size_t CountAll();

    size_t Count() const { return m_listeners.size(); }
    void ForEach(const std::function<void(MyListener&)>& work); // over a copy; adapters may go meanwhile
    MyListener* Find(const std::string& key) const;
    bool Contains(const MyListener* listener) const { return m_members.contains(listener); } // it may have been freed
    void Add(const std::string& key, std::unique_ptr<MyListener> listener); // the key is no official symbol; a second one is reported
    void Remove(MyListener* listener); // freed at the next timer step, so also from inside its own callback

    void Halt(ServerKey key, int kind); // nobody wants the key's live data any more; kind is the notification list
    void UnsubscribeAll();              // also those that still wait to be freed
    void Clear();                       // once the data manager calls none of them any more
    void OnTimer(uint32_t clock);       // frees what was removed, is idle for five minutes, or lost its one operator
    void Dump(std::vector<std::string>& lines) const;

private:
    const char* m_title;
    bool m_haltsDepth;
    std::unordered_map<std::string, std::unique_ptr<MyListener>> m_listeners;
    std::unordered_set<const MyListener*> m_members; // the same by address
    std::vector<std::unique_ptr<MyListener>> m_removed;
};

template <class T> class MyListenerMap : public ListenerMap {
public:
    using ListenerMap::ListenerMap;
    T* LookupListenerByInternalSymbolBasedKey(const std::string& key) const { return static_cast<T*>(Find(key)); }
    void SetListenerForInternalSymbolBasedKey(const std::string& key, std::unique_ptr<T> listener) { Add(key, std::move(listener)); }
    T& FindOrMake(const std::string& key, const std::function<std::unique_ptr<T>()>& make) {
        if (MyListener* found = Find(key)) return static_cast<T&>(*found);
        Add(key, make());
        return static_cast<T&>(*Find(key));
    }
};
