#include "client/web/FieldDefinitions.h"

#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <optional>

namespace ServerDefinedFields {
namespace {

constexpr struct {
    std::string_view tag;
    std::string FieldDefinition::*member;
} kTexts[] = {{"<fieldname>", &FieldDefinition::m_fieldName},
              {"<columnname>", &FieldDefinition::m_columnName},
              {"<abbrname>", &FieldDefinition::m_abbrName},
              {"<ccscode>", &FieldDefinition::m_CCSCode},
              {"<description>", &FieldDefinition::m_description}};

constexpr struct {
    ValueKind kind;
    std::string_view codes; // parted by blanks
} kKinds[] = {
    {ValueKind::Number, "_52WkDividend MTDDividend QTDDividend YTDDividend MonthSHINChange YearSHINChange Ratio ShortInterest FLOAT "
                        "ACURRATIO TTMNPM% ALTD2CAP REVTRENDGR1 REVTRENDGR3 EPSTRENDGR1 EPSTRENDGR3 EPSTRENDGR5 DIVTRENDGR1 BOOKVAL "
                        "TTMSALEPS CASHPS PSHORTINT"},
    {ValueKind::Text, "INDUSTRY SECTOR"},
    {ValueKind::Date, "LatestDivAnnceDate LastPayDate LastExDate LastRecordDate"},
    {ValueKind::Percent, "_52WkReturn1 _52WkReturn2 MTDReturn1 MTDReturn2 QTDReturn1 QTDReturn2 YTDReturn1 YTDReturn2 MonthSHINPercent "
                         "YearSHINPercent IOTSHR0 ITTLSHRCS"},
    {ValueKind::Price, "_52WkPrice MonthEndPrice QtrEndPrice YearEndPrice Price50 Price150 Price200 PEI_HI PEI_LO HistRelPE PRICEBOOK"},
    {ValueKind::Volume, "Volume10 Volume25 Volume50 Volume90 VolumeMonth"},
};

DataType parseDataType(const std::string& text) {
    const std::string word = Lower(text);
    if (word == "number") return DataType::Number;
    if (word == "date") return DataType::Date;
    if (word != "string") E_ASSERT(!"Unknown field data type");
    return DataType::String;
}

// Entities stay as they are written.
std::string ValueOf(const std::string& line) {
    const size_t begin = line.find('>') + 1, end = line.rfind('<');
    return end >= begin ? line.substr(begin, end - begin) : line.substr(begin);
}

class DefinitionReader {
public:
    std::vector<FieldDefinition> fields; // of the datasets that were closed

    void Take(const std::string& tag, const std::string& line);
    void Finish() const { E_ASSERT(!m_dataset && !m_field); }

private:
    struct Dataset {
        std::string name;
        std::vector<FieldDefinition> fields;
    };
    bool IsInField() const { return E_ASSERT(m_dataset && m_field); }
    bool IsBetweenFields() const { return E_ASSERT(m_dataset && !m_field) || m_dataset; }

    std::optional<Dataset> m_dataset;
    std::optional<FieldDefinition> m_field;
};

void DefinitionReader::Take(const std::string& tag, const std::string& line) {
    if (tag.starts_with("<dataset>")) {
        m_dataset.emplace();
    } else if (tag.starts_with("</dataset>") && E_ASSERT(m_dataset)) {
        fields.insert(fields.end(), m_dataset->fields.begin(), m_dataset->fields.end());
        m_dataset.reset();
    } else if (tag.starts_with("<name>") && IsBetweenFields()) {
        m_dataset->name = ValueOf(line);
    } else if (tag.starts_with("<datafield>") && IsBetweenFields()) {
        m_field = FieldDefinition{.m_dataset = m_dataset->name};
    } else if (tag.starts_with("</datafield>") && IsInField()) {
        // A code that comes again still takes an id, as a copy of its first definition.
        const auto first = std::ranges::find(m_dataset->fields, m_field->m_CCSCode, &FieldDefinition::m_CCSCode);
        m_dataset->fields.push_back(FieldDefinition(E_ASSERT(first == m_dataset->fields.end()) ? *m_field : *first));
        m_field.reset();
    } else if (tag.starts_with("<datatype>") && IsInField()) {
        m_field->m_dataType = parseDataType(ValueOf(line));
    } else {
        for (const auto& row : kTexts)
            if (tag.starts_with(row.tag) && IsInField()) (*m_field).*row.member = ValueOf(line);
    }
}

} // namespace

std::vector<FieldDefinition> ReadDefinitions(std::string_view table) {
    DefinitionReader reader;
    bool inside = false;
    for (std::string& line : Split(table, '\n')) {
        if (line.ends_with('\r')) line.pop_back();
        const std::string tag = Lower(Trim(line));
        if (tag.starts_with("</datafields>")) {
            reader.Finish();
            break;
        }
        if (inside) reader.Take(tag, line);
        inside = inside || tag.starts_with("<datafields>");
    }
    return std::move(reader.fields);
}

ValueKind ServerDefinedValueKind(std::string_view code) {
    for (const auto& row : kKinds)
        if (std::ranges::count(Split(row.codes, ' '), code)) return row.kind;
    return ValueKind::Unknown;
}

} // namespace ServerDefinedFields
