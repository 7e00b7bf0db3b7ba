#include "client/web/ServerDefinedFieldsStore.h"

#include "client/include/SnapshotIds.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/File.h"

using namespace ServerDefinedFields;

void ServerDefinedFieldsStore::init(const std::string& tablePath) {
    std::string table;
    if (!m_fields.empty() || !ReadWholeFile(tablePath, table)) return;
    for (const FieldDefinition& definition : ReadDefinitions(table)) {
        const size_t id = Snap::FirstServerDefined + m_fields.size();
        if (id > UINT8_MAX) { // changes are told in bytes
            E_LOG("The server-defined field \"%s\" is left out: there are too many.\n", definition.m_fieldName);
            continue;
        }
        m_ids.emplace(definition.Key(), int16_t(id));
        m_fields.push_back({definition, ServerDefinedValueKind(definition.m_CCSCode)});
    }
}

std::vector<std::string> ServerDefinedFieldsStore::fieldNames() const {
    std::vector<std::string> names;
    for (const Field& each : m_fields) names.push_back(each.m_fieldName);
    return names;
}

std::vector<QuoteSheetField> ServerDefinedFieldsStore::fields() const {
    std::vector<QuoteSheetField> records;
    for (const Field& each : m_fields)
        records.push_back({.name = each.m_fieldName.c_str(),
                           .abbreviation = each.m_abbrName.c_str(),
                           .fieldId = int16_t(Snap::FirstServerDefined + records.size())});
    return records;
}

const ServerDefinedFieldsStore::Field* ServerDefinedFieldsStore::field(int16_t id) const {
    const int place = id - Snap::FirstServerDefined;
    return place >= 0 && place < std::ssize(m_fields) ? &m_fields[size_t(place)] : nullptr;
}

int16_t ServerDefinedFieldsStore::fieldId(const FieldKey& key) const {
    const auto found = m_ids.find(key);
    return found != m_ids.end() ? found->second : int16_t(-1);
}
