#include "formats/records/PriceField.h"

#include "platform/core/include/Bytes.h"

PriceField Block68ToPriceField(std::span<const uint8_t> block) {
    ByteReader in(block);
    PriceField price;
    price.value = in.Double();
    price.size = in.Double();
    price.time = in.U32();
    price.condition = in.U32();
    price.extra16 = in.U16();
    price.extra8 = in.U8();
    price.flags = in.U8();
    price.exchange = FourChars(in.Text(4));
    price.text = FourChars(in.Text(4));
    return price;
}

PriceField Block69ToPriceField(std::span<const uint8_t> block) {
    ByteReader in(block);
    PriceField price;
    price.condition = in.U32();
    price.value = in.Double();
    price.time = in.U32();
    price.extra16 = in.U16();
    price.extra8 = in.U8();
    price.flags = in.U8();
    price.exchange = FourChars(in.Text(2));
    return price;
}

std::array<uint8_t, 36> PriceFieldToBlock68(const PriceField& price) {
    std::array<uint8_t, 36> block;
    ByteWriter out(block.data(), block.size());
    out.Double(price.value);
    out.Double(price.size);
    out.U32(price.time);
    out.U32(price.condition);
    out.U16(price.extra16);
    out.U8(price.extra8);
    out.U8(price.flags);
    out.Write(price.exchange.chars.data(), price.exchange.chars.size());
    out.Write(price.text.chars.data(), price.text.chars.size());
    return block;
}

std::array<uint8_t, 36> PriceFieldToHostBlock68(const PriceField& price) {
    constexpr uint8_t kHostTime = 8, kHostText = 0x10;
    PriceField turned = price;
    std::swap(turned.exchange, turned.text);
    turned.flags &= uint8_t(~PriceField::HasTime);
    if (price.time) turned.flags |= kHostTime;
    if (!price.text.View().empty()) turned.flags |= kHostText;
    return PriceFieldToBlock68(turned);
}

RecordId RecordId::Read(std::span<const uint8_t> block) {
    ByteReader in(block);
    return {in.U32(), in.U16(), in.U8(), in.U8(), in.U32(), in.U32(), in.U32()};
}

std::array<uint8_t, 20> RecordId::Write() const {
    std::array<uint8_t, 20> block;
    ByteWriter out(block.data(), block.size());
    out.U32(number);
    out.U16(day);
    out.U8(part);
    out.U8(flags);
    out.U32(time);
    out.U32(stamp);
    out.U32(tail);
    return block;
}
