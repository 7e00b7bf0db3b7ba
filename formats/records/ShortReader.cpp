#include "formats/records/BaseCode.h"
#include "formats/records/ShortCodes.h"
#include "formats/records/ShortRecord.h"

#include <algorithm>
#include <cmath>

using namespace shortform;

namespace {

constexpr uint8_t kStatusMark = 0x40, kTradeBits = 0x03, kTrade = 0x02;
constexpr uint8_t kBriefIdFlags = 0x11;

struct Slot {
    fields::Id price, size, venue, time;
};
constexpr Slot kLast{fields::Last, fields::LastSize, fields::LastVenue, fields::LastTime};
constexpr Slot kBid{fields::Bid, fields::BidSize, fields::BidVenue, fields::BidTime};
constexpr Slot kAsk{fields::Ask, fields::AskSize, fields::AskVenue, fields::AskTime};

// One record on its way. Its letter comes behind the prices whose fields depend on it, so these wait.
class Expansion {
public:
    Expansion(std::span<const uint8_t> block, CShortCid::Side side) : m_in(block), m_side(side) {}

    bool Read();
    bool Write(CLastRecType& record, CShortCid::LettersOf lettersOf);
    bool HasStatus() const { return !m_status.empty(); }

private:
    void ReadHead();
    void ReadPrices(uint8_t flags);
    void ReadFirstSection(uint8_t marker);
    void ReadCount();
    void ReadStatus();
    void ReadItem(uint8_t group);

    bool IsNew(fields::Id id);
    void AddPrice(fields::Id id, double price);
    void AddSlot(const Slot& slot, const ShortItem& item);
    void AddNumber(fields::Id id, double number, NumberType type = NumberType::Any);
    void AddDate(fields::Id id, uint32_t date);

    ByteReader m_in;
    CShortCid::Side m_side;
    bool m_fullHead = false;
    char m_baseCode = 0;
    CShortCid::Letters m_letters;
    std::string m_symbol, m_status, m_ticks;
    RecordId m_id;
    ShortItem m_last, m_firstRangePrice;
    std::optional<double> m_headVolume, m_volume, m_tradeTime;
    CLastRecType m_rest;
    std::vector<fields::Id> m_added;
};

bool Expansion::Read() {
    ReadHead();
    if (!m_fullHead) return !m_in.bad;
    uint8_t marker = m_in.U8();
    if (marker) {
        ReadFirstSection(marker);
        marker = m_in.U8();
    }
    for (; marker; marker = m_in.U8()) {
        if ((marker & kGroupBits) < kValues) return false;
        for (uint8_t bit = kFirstItem; bit; bit >>= 1)
            if (marker & bit) ReadItem(marker & kGroupBits);
    }
    return !m_in.bad;
}

void Expansion::ReadHead() {
    m_in.Skip(1);
    const uint8_t second = m_in.U8(), third = m_in.U8(), flags = m_in.U8();
    m_fullHead = second & kFullHead;
    if ((second & kCodeBits) != kNoCode) m_baseCode = char((second & kLowerCode ? 'a' : 'A') + (second & kCodeBits));
    m_id.day = m_in.U16();
    if (m_fullHead) {
        m_id.number = m_in.U32();
        m_in.Skip(sizeof(uint16_t)); // the length
    }
    m_id.time = m_in.U32();
    if (!m_fullHead && (second & kWithLetter)) m_letters.letter = char(m_in.U8());
    m_symbol = m_in.Text(third & kLengthBits);
    if (flags & kWithId) {
        m_id.flags = m_fullHead ? RecordId::kValid : kBriefIdFlags;
        m_id.part = m_in.U8();
    }
    m_id.stamp = !m_fullHead && (flags & kBriefStamp) ? m_in.U8() : m_in.U32();
    (void)m_in.Read(&m_id.tail, kTailWidths[flags >> kTailShift & 3]); // a short read leaves the reader bad
    ReadPrices(flags);
}

void Expansion::ReadPrices(uint8_t flags) {
    if (flags & kWithLast) {
        m_last = ReadPriceItem(m_in, m_baseCode);
        if (m_last.flags & kVolumeFollows)
            if (const ShortItem volume = ReadNumberItem(m_in); volume.present) m_headVolume = volume.price.value;
        if (m_last.flags & kChangeFollows)
            if (const ShortItem change = ReadValueItem(m_in, m_baseCode); change.present) AddPrice(fields::Change, change.price.value);
    }
    if (flags & kWithBid) AddSlot(kBid, ReadPriceItem(m_in, m_baseCode));
    if (flags & kWithAsk) AddSlot(kAsk, ReadPriceItem(m_in, m_baseCode));
}

void Expansion::ReadFirstSection(uint8_t marker) {
    using namespace fields;
    const auto readPrices = [&](std::initializer_list<Id> ids) {
        for (const Id id : ids)
            if (const ShortItem item = ReadPriceItem(m_in, m_baseCode); item.present) AddPrice(id, item.price.value);
    };
    if (marker & kDayPrices) readPrices({Open, High, Low, Previous});
    if (marker & kRangePrices) {
        m_firstRangePrice = ReadPriceItem(m_in, m_baseCode);
        readPrices({OpenRange2, Close, CloseRange1, CloseRange2});
    }
    if (marker & kSettlement) readPrices({Settlement});
    if (marker & kFirstCount) ReadCount();
    if (marker & kSecondCount) ReadCount();
    if (marker & kStatus) ReadStatus();
}

void Expansion::ReadCount() {
    const ShortItem item = ReadNumberItem(m_in);
    const Code* code = FindCode(kFirstSection, item.code);
    if (!code) return;
    if (code->id == fields::Volume)
        m_volume = item.price.value;
    else
        AddNumber(code->id, item.price.value);
    if (code->id == fields::Volume) AddDate(fields::VolumeDate, item.price.time);
    if (code->id == fields::Interest) AddDate(fields::InterestDate, item.price.time);
}

// Indices and funds have their ticks first, all others their status.
void Expansion::ReadStatus() {
    const std::string_view text = ReadTextItem(m_in).text;
    if (text.size() < ShortWriter::kStatusSize) return;
    const bool ticksFirst = text.find_first_not_of(" _+-") == 4 && std::string_view("AKL").find(text[4]) != std::string_view::npos;
    const std::string_view marks = text.substr(ticksFirst ? 0 : 6, 6);
    m_status = text.substr(ticksFirst ? 6 : 0, 6);
    for (char& status : m_status) status |= kStatusMark;
    m_ticks = marks.substr(0, 4);
    m_letters.letter = marks[4];
    if (marks[5] != '@' && (ticksFirst || marks[5] != marks[4])) m_letters.subType = marks[5];
}

void Expansion::ReadItem(uint8_t group) {
    ShortItem item;
    switch (group) {
    case kValues: item = ReadValueItem(m_in, m_baseCode); break;
    case kPrices: item = ReadPriceItem(m_in, m_baseCode); break;
    case kNumbers: item = ReadNumberItem(m_in); break;
    default: item = ReadTextItem(m_in); break;
    }
    const Code* code = item.present ? FindCode(group, item.code) : nullptr;
    if (!code) return;
    const fields::Id id = code->id;
    if (id == fields::TradeTime) m_tradeTime = item.price.value;

    if (id == fields::Change) {
        AddPrice(id, item.price.value);
    } else if (group == kValues) {
        AddNumber(id, item.price.value, NumberType::Real);
        if (id == fields::YearHigh) AddDate(fields::YearHighDate, item.price.time);
        if (id == fields::YearLow) AddDate(fields::YearLowDate, item.price.time);
    } else if (group == kNumbers) {
        AddNumber(id, item.price.value, code->type);
    } else if (group == kTexts && IsNew(id)) {
        m_rest.AddStringField(id, item.text.substr(0, item.text.find('\0')));
    } else if (group == kPrices && IsNew(id)) {
        const bool host = m_side == CShortCid::Side::Host;
        m_rest.AddRawField(id, kFieldCorrection, host ? PriceFieldToHostBlock68(item.price) : PriceFieldToBlock68(item.price));
    }
}

// Some fields have two places in a record; the first counts.
bool Expansion::IsNew(fields::Id id) {
    if (std::ranges::find(m_added, id) != m_added.end()) return false;
    m_added.push_back(id);
    return true;
}

void Expansion::AddPrice(fields::Id id, double price) {
    if (!IsNew(id)) return;
    if (const EncodedPrice encoded = EncodePrice(price, m_baseCode); m_baseCode && encoded.IsExact())
        m_rest.AddPriceField(id, encoded.units, uint8_t(m_baseCode));
    else
        m_rest.AddDoubleField(id, price);
}

void Expansion::AddSlot(const Slot& slot, const ShortItem& item) {
    if (!item.present) return;
    AddPrice(slot.price, item.price.value);
    if (item.price.flags & PriceField::HasSize) AddNumber(slot.size, item.price.size);
    m_rest.AddStringField(slot.venue, item.price.exchange.View());
    AddDate(slot.time, item.price.time);
}

void Expansion::AddNumber(fields::Id id, double number, NumberType type) {
    if (!IsNew(id)) return;
    // Words of bits travel without a sign.
    const double most = id == fields::Volume ? INT32_MAX : UINT32_MAX;
    if (type != NumberType::Real && number == std::floor(number) && number >= INT32_MIN && number <= most)
        m_rest.AddIntField(id, type == NumberType::Time ? kFieldTime : kFieldLong, int32_t(int64_t(number)));
    else
        m_rest.AddDoubleField(id, number);
}

void Expansion::AddDate(fields::Id id, uint32_t date) {
    if (date) AddNumber(id, date, NumberType::Time);
}

bool Expansion::Write(CLastRecType& record, CShortCid::LettersOf lettersOf) {
    using namespace fields;
    if (!m_letters.letter && lettersOf) m_letters = lettersOf(m_symbol);
    const char letter = m_letters.letter;
    if (!letter || m_symbol.empty()) return false;

    Slot last = kLast;
    Id firstRangePrice = OpenRange1;
    if (letter == 'K') std::tie(last.price, firstRangePrice) = std::pair(NetAssetValue, FundOffer);
    if (letter == 'L') std::tie(last.price, firstRangePrice) = std::pair(SevenDayYield, EffectiveYield);
    AddSlot(last, m_last);
    if (m_firstRangePrice.present) AddPrice(firstRangePrice, m_firstRangePrice.price.value);
    const bool trade = m_last.present && HasStatus() && (m_status[0] & kTradeBits) == kTrade;
    if (trade && m_tradeTime) AddNumber(LastTime, *m_tradeTime, NumberType::Time); // bars and ticks need it
    if (m_volume || m_headVolume) {
        AddNumber(Volume, m_volume ? *m_volume : *m_headVolume);
        AddNumber(LargeVolume, m_headVolume ? *m_headVolume : *m_volume, NumberType::Real);
    }

    record.Reset();
    record.AddByteField(Letter, uint8_t(letter));
    record.AddStringField(Key, m_symbol);
    record.AddStringField(Status, m_status);
    if (m_baseCode) record.AddByteField(Unit, uint8_t(m_baseCode));
    record.AddStringField(TickHistory, m_ticks);
    if (m_letters.subType) record.AddByteField(Subcategory, uint8_t(m_letters.subType));
    FieldCursor rest(m_rest.FieldArea());
    for (TypedField field; rest.Next(field);) record.AddRawField(field.id, field.type, field.data);
    if (m_id.IsValid()) record.AddRawField(fields::RecordId, kFieldRecordId, m_id.Write());
    return true;
}

} // namespace

bool CShortCid::Expand(std::span<const uint8_t> block, CLastRecType& record) {
    if (block.size() <= kLengthAt || (block[0] != 't' && block[0] != 'u')) return false;
    if (block[1] & kFullHead) {
        ByteReader in(block.subspan(kLengthAt));
        const size_t length = in.U16();
        if (in.bad || length > block.size()) return false;
        block = block.first(length);
    }
    Expansion expansion(block, m_side);
    if (!expansion.Read() || !expansion.Write(record, m_lettersOf)) return false;
    m_hadStatus = expansion.HasStatus();
    return true;
}
