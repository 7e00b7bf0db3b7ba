// The items of short records: a flag word, then only the parts that are there, each in the least width that holds it.
#pragma once
#include "formats/records/PriceField.h"
#include "platform/core/include/Bytes.h"

#include <optional>

// A code of 0 is not written; it tells which field the item is where its place doesn't.
void PutPriceField(ByteWriter& out, const PriceField* price, uint8_t code = 0, uint16_t moreFlags = 0); // none: an empty item
void PutNumberField(ByteWriter& out, double number, uint8_t code = 0, uint32_t extra = 0);
void PutValueExchangeField(ByteWriter& out, double value, uint8_t code, uint32_t extra = 0);
void PutVarField(ByteWriter& out, std::string_view data, uint8_t code);

// An item that runs past the record's end leaves the reader bad.
struct ShortItem {
    bool present = false;
    uint8_t code = 0;
    uint16_t flags = 0;
    PriceField price; // numbers and values have their extra number as its time
    std::string_view text;
};
ShortItem ReadPriceItem(ByteReader& in, char baseCode);
ShortItem ReadNumberItem(ByteReader& in);
ShortItem ReadValueItem(ByteReader& in, char baseCode);
ShortItem ReadTextItem(ByteReader& in);
