// The server-defined fields by their ids, and the provider of their values. The session has one, for the life of the process.
#pragma once
#include "client/include/QuoteSheetField.h"
#include "client/web/FieldDefinitions.h"
#include "client/web/FieldProvider.h"

class ServerDefinedFieldsStore {
public:
    struct Field : ServerDefinedFields::FieldDefinition {
        ServerDefinedFields::ValueKind kind;
    };

    void init(const std::string& tablePath); // a table that can't be read defines nothing; once there are fields, they stay

    std::vector<std::string> fieldNames() const;
    std::vector<QuoteSheetField> fields() const;
    const Field* field(int16_t id) const;                            // null for any other id
    int16_t fieldId(const ServerDefinedFields::FieldKey& key) const; // -1 when there is none
    ServerDefinedFields::Provider& provider() { return m_provider; }

private:
    std::vector<Field> m_fields;
    std::map<ServerDefinedFields::FieldKey, int16_t> m_ids;
    ServerDefinedFields::Provider m_provider;
};
