// The server-defined values of one symbol, by field id. A quote's operator owns it. Subscriptions are counted; values stay after them.
#pragma once
#include "client/web/ServerDefinedFieldsStore.h"

#include <span>

class ServerDefinedFieldValuesBind final : private ServerDefinedFields::IDataListener {
public:
    using Listener = std::function<void(std::span<const uint8_t> changedIds)>; // of subscribed fields only

    ServerDefinedFieldValuesBind(ServerDefinedFieldsStore& store, std::string symbol, Listener listener)
        : m_store(store), m_symbol(std::move(symbol)), m_listener(std::move(listener)) {}
    ~ServerDefinedFieldValuesBind();
    ServerDefinedFieldValuesBind(const ServerDefinedFieldValuesBind&) = delete;
    ServerDefinedFieldValuesBind& operator=(const ServerDefinedFieldValuesBind&) = delete;

    void subscribe(int16_t id);
    void unsubscribe(int16_t id);
    std::string valueText(int16_t id) const; // as the server wrote it; "" while there is none

private:
    void onDataUpdate(const std::string& dataset, const ServerDefinedFields::Values& values) override;

    ServerDefinedFieldsStore& m_store;
    const std::string m_symbol;
    const Listener m_listener;
    std::map<int16_t, std::string> m_values;
    std::map<int16_t, int> m_fieldRefCounts;
    std::map<std::string, int> m_datasetRefCounts;
};
