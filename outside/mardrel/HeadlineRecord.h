// One headline as the news library hands it over: 1,024 bytes whose fields lie at fixed places. Texts may lack their end.
#pragma once
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <array>

// Numbers in selections and commands too.
enum class HeadlineField : int32_t {
    Priority = 0, // 0 low, 1 usual, 2 high
    Bodiless = 1, // 0: there is a story
    Read = 2,
    Flagged = 3,
    Query = 4, // only in selections
    Time = 5,
    Service = 6,
    Headline = 7,
    Location = 8,
    Arrival = 10, // only as a sort key
    Id = 11,
    Source = 14,
    Symbols = 15, // parted by blanks
};

class HeadlineRecord {
public:
    enum class Kind { Byte, Number, Text, WideText };
    struct Place {
        HeadlineField field;
        size_t offset, size;
        Kind kind;
    };
    static constexpr Place kPlaces[] = {
        {HeadlineField::Priority, 0, 1, Kind::Byte},
        {HeadlineField::Bodiless, 1, 1, Kind::Byte},
        {HeadlineField::Read, 2, 1, Kind::Byte},
        {HeadlineField::Flagged, 3, 1, Kind::Byte},
        {HeadlineField::Time, 8, 4, Kind::Number},
        {HeadlineField::Service, 12, 4, Kind::Number},
        {HeadlineField::Headline, 16, 256, Kind::WideText},
        {HeadlineField::Location, 272, 520, Kind::Text},
        {HeadlineField::Id, 792, 4, Kind::Number},
        {HeadlineField::Source, 798, 98, Kind::WideText},
        {HeadlineField::Symbols, 896, 128, Kind::Text},
    };
    static constexpr const Place* PlaceOf(HeadlineField field) {
        for (const Place& place : kPlaces)
            if (place.field == field) return &place;
        return nullptr;
    }

    // A field of another kind, or one without a place, reads as 0 or empty and can't be written.
    int32_t Number(HeadlineField field) const {
        const Place* place = PlaceOf(field);
        if (place && place->kind == Kind::Byte) return bytes[place->offset];
        return place && place->kind == Kind::Number ? int32_t(Get32le(&bytes[place->offset])) : 0;
    }

    std::string Text(HeadlineField field) const {
        const Place* place = PlaceOf(field);
        if (!place) return {};
        ByteReader in(&bytes[place->offset], place->size);
        if (place->kind == Kind::Text) return in.Text(place->size);
        if (place->kind != Kind::WideText) return {};
        std::u16string wide;
        while (const char16_t letter = in.U16()) wide += letter;
        return From16(wide);
    }

    void SetNumber(HeadlineField field, int32_t value) {
        const Place* place = PlaceOf(field);
        if (place && place->kind == Kind::Byte) bytes[place->offset] = uint8_t(value);
        if (place && place->kind == Kind::Number) Put32le(&bytes[place->offset], uint32_t(value));
    }

    void SetText(HeadlineField field, std::string_view text) {
        const Place* place = PlaceOf(field);
        if (!place || (place->kind != Kind::Text && place->kind != Kind::WideText)) return;
        std::fill_n(&bytes[place->offset], place->size, 0);
        ByteWriter out(&bytes[place->offset], place->size);
        if (place->kind == Kind::Text) return out.Write(text.data(), std::min(text.size(), place->size));
        for (const char16_t letter : To16(text.substr(0, place->size / sizeof(char16_t)))) out.U16(letter);
    }

    std::array<uint8_t, 1024> bytes{};
};
