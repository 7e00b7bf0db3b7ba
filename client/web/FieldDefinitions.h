// The quote fields that a table defines and the content server fills. The n-th of the table has the id Snap::FirstServerDefined + n.
#pragma once
#include <string>
#include <vector>

namespace ServerDefinedFields {

enum class DataType { String, Number, Date };
enum class ValueKind { Unknown, Number, Text, Date, Percent, Price, Volume };

struct FieldKey {
    std::string dataset, code;
    auto operator<=>(const FieldKey&) const = default;
};

struct FieldDefinition {
    std::string m_fieldName, m_columnName, m_abbrName, m_description;
    std::string m_CCSCode; // the element in which the server delivers the value
    std::string m_dataset;
    DataType m_dataType = DataType::String;

    FieldKey Key() const { return {m_dataset, m_CCSCode}; }
};

// The first <datafields> block of a table, one tag a line. Tags out of place are reported as failed checks and passed over.
std::vector<FieldDefinition> ReadDefinitions(std::string_view table);

ValueKind ServerDefinedValueKind(std::string_view code);

} // namespace ServerDefinedFields
