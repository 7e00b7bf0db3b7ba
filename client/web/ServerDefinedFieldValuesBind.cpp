#include "client/web/ServerDefinedFieldValuesBind.h"

ServerDefinedFieldValuesBind::~ServerDefinedFieldValuesBind() {
    for (const auto& dataset : m_datasetRefCounts) m_store.provider().unsubscribe(dataset.first, m_symbol, *this);
}

void ServerDefinedFieldValuesBind::subscribe(int16_t id) {
    const auto* field = m_store.field(id);
    if (!field) return;
    ++m_fieldRefCounts[id];
    if (m_datasetRefCounts[field->m_dataset]++ == 0) m_store.provider().subscribe(field->m_dataset, m_symbol, *this);
}

void ServerDefinedFieldValuesBind::unsubscribe(int16_t id) {
    if (!m_fieldRefCounts.contains(id)) return;
    if (--m_fieldRefCounts[id] == 0) m_fieldRefCounts.erase(id);
    const std::string& dataset = m_store.field(id)->m_dataset;
    if (--m_datasetRefCounts[dataset] > 0) return;
    m_datasetRefCounts.erase(dataset);
    m_store.provider().unsubscribe(dataset, m_symbol, *this);
}

std::string ServerDefinedFieldValuesBind::valueText(int16_t id) const {
    const auto found = m_values.find(id);
    return found != m_values.end() ? found->second : "";
}

void ServerDefinedFieldValuesBind::onDataUpdate(const std::string& dataset, const ServerDefinedFields::Values& values) {
    std::vector<uint8_t> changed;
    for (const auto& [code, value] : values) {
        const int16_t id = m_store.fieldId({dataset, code});
        if (id >= 0 && std::exchange(m_values[id], value) != value && m_fieldRefCounts.contains(id)) changed.push_back(uint8_t(id));
    }
    if (!changed.empty()) m_listener(changed);
}
