// Typed records as text: "101," and then ids and values in turn.
#pragma once
#include "formats/records/LastRecType.h"

#include <optional>

bool IsLrtText(std::string_view text);
CLastRecType TextToLrt(std::string_view text); // knows the fields of commands; others are skipped
std::string LrtToText(std::span<const uint8_t> fieldArea, char separator = ',');
inline std::string LrtToText(const CLastRecType& record, char separator = ',') { return LrtToText(record.FieldArea(), separator); }

std::optional<TypedField> FindTypedField(std::span<const uint8_t> fieldArea, int id);
std::optional<double> TypedNumber(const TypedField& field); // also of prices in units and of price blocks; none for texts
