#include "client/bridge/MyListenerMap.h"

#include "ECommon/Globals.h"
#include "client/bridge/AdapterSession.h"
#include "client/operators/OperatorMgr.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace {

std::vector<ListenerMap*>& Maps() {
    static std::vector<ListenerMap*> maps;
    return maps;
}

} // namespace

MyListener::MyListener(std::string symbol, ServerKey key, OpId op, std::string description)
    : m_symbol(std::move(symbol)), m_serverKey(key), m_operator(op), m_description{std::move(description)} {
    Touch();
}

void MyListener::Touch() { m_lastActivity = uint32_t(ClockMs()); }

void MyListener::Dump(std::vector<std::string>& lines) const {
    const OperatorMgr* operators = TheSession().FindOperatorMgr();
    lines.push_back(Format("%s: symbol %s, key %08X, %s, %s", m_keyText, m_symbol, m_serverKey,
                           operators ? operators->DescribeOperator(m_operator) : "", IsSubscribed() ? "subscribed" : "idle"));
    lines.insert(lines.end(), m_description.begin(), m_description.end());
}

ListenerMap::ListenerMap(const char* title, bool haltsDepth) : m_title(title), m_haltsDepth(haltsDepth) { Maps().push_back(this); }
ListenerMap::~ListenerMap() { std::erase(Maps(), this); }
const std::vector<ListenerMap*>& ListenerMap::All() { return Maps(); }

size_t ListenerMap::CountAll() {
    size_t count = 0;
    for (const ListenerMap* map : Maps()) count += map->Count();
    return count;
}

void ListenerMap::ForEach(const std::function<void(MyListener&)>& work) {
    std::vector<MyListener*> listeners;
    for (const auto& [key, listener] : m_listeners) listeners.push_back(listener.get());
    for (MyListener* listener : listeners)
        if (Contains(listener)) work(*listener);
}

MyListener* ListenerMap::Find(const std::string& key) const {
    const auto found = m_listeners.find(key);
    return found == m_listeners.end() ? nullptr : found->second.get();
}

void ListenerMap::Add(const std::string& key, std::unique_ptr<MyListener> listener) {
    E_ASSERT(!key.starts_with('='));
    if (MyListener* earlier = Find(key); !E_ASSERT(!earlier)) Remove(earlier);
    listener->SetKeyText(key);
    m_members.insert(listener.get());
    m_listeners[key] = std::move(listener);
}

void ListenerMap::Remove(MyListener* listener) {
    if (m_members.erase(listener)) m_removed.push_back(std::move(m_listeners.extract(listener->GetKeyText()).mapped()));
}

void ListenerMap::Halt(ServerKey key, int kind) {
    if (m_haltsDepth != (kind == kDepthList)) return;
    ForEach([&](MyListener& listener) {
        if (listener.GetServerKey() == key) listener.OnHalt();
    });
}

void ListenerMap::UnsubscribeAll() {
    ForEach([](MyListener& listener) { listener.Unsubscribe(); });
    for (size_t i = 0; i < m_removed.size(); ++i) m_removed[i]->Unsubscribe(); // by place: one more may be removed meanwhile
}

void ListenerMap::Clear() {
    m_listeners.clear();
    m_members.clear();
    m_removed.clear();
}

void ListenerMap::OnTimer(uint32_t clock) {
    m_removed.clear();
    const OperatorMgr* operators = TheSession().FindOperatorMgr();
    ForEach([&](MyListener& listener) {
        const bool orphan = listener.GetOperator() && operators && !operators->IsOperator(listener.GetOperator());
        if (orphan || (!listener.IsSubscribed() && listener.IsIdle(clock)))
            Remove(&listener);
        else
            listener.OnTimer(clock);
    });
}

void ListenerMap::Dump(std::vector<std::string>& lines) const {
    lines.push_back(Format("\n\nDUMP OF %s LISTENERS\n", m_title));
    lines.push_back(std::string(60, '-'));
    for (const auto& [key, listener] : m_listeners) listener->Dump(lines);
    if (m_listeners.empty()) lines.push_back("  none\n");
}
