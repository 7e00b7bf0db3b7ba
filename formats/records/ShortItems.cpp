#include "formats/records/ShortItems.h"

#include "formats/records/BaseCode.h"

#include <cmath>

namespace {

// Two bits of a flag word that tell which of three widths a part has; 0 says that the part is missing.
struct Width {
    int shift;
    std::array<uint8_t, 4> bytes;

    size_t Of(uint16_t flags) const { return bytes[flags >> shift & 3]; }
    uint16_t FlagsFor(size_t least) const {
        size_t step = 0;
        while (step < 3 && bytes[step] < least) ++step;
        return uint16_t(step << shift);
    }
};

namespace price {
constexpr uint16_t kExtras = 4, kCode = 8, kPresent = 0x100, kReal = 0x200, kTime = 0x2000;
constexpr Width kText{0, {0, 1, 3, 4}}, kExchange{4, {0, 1, 2, 4}}, kSize{6, {0, 1, 2, 8}};
} // namespace price

namespace number {
constexpr uint8_t kCode = 0x10, kPresent = 0x20, kExtra = 0x40;
constexpr Width kValue{0, {0, 2, 4, 8}}, kExchange{2, {0, 1, 2, 4}};
} // namespace number

namespace value {
constexpr uint8_t kPresent = 1, kReal = 2, kExtra = 8, kCode = 0x10;
constexpr Width kExchange{6, {0, 1, 2, 4}};
} // namespace value

namespace text {
constexpr uint8_t kPresent = 2, kLong = 4;
}

size_t LeastWidth(double count) {
    constexpr double kMostIn32Bits = 4e9;
    if (count == 0) return 0;
    if (!(count > 0) || count != std::floor(count) || count >= kMostIn32Bits) return sizeof(double);
    if (count <= UINT8_MAX) return 1;
    return count <= UINT16_MAX ? 2 : 4;
}

void PutCount(ByteWriter& out, double count, size_t width) {
    if (width == sizeof(double)) return out.Double(count);
    const auto whole = uint32_t(count);
    out.Write(&whole, width);
}

double ReadCount(ByteReader& in, size_t width) {
    if (width == sizeof(double)) return in.Double();
    uint32_t whole = 0;
    return in.Read(&whole, width) ? whole : 0;
}

} // namespace

void PutPriceField(ByteWriter& out, const PriceField* slot, uint8_t code, uint16_t moreFlags) {
    using namespace price;
    if (!slot) return out.U16(0);
    const double size = slot->size > 0 ? slot->size : 0;
    const bool extras = slot->condition || slot->extra16 || slot->extra8;
    uint16_t flags = moreFlags | kPresent | kReal | kSize.FlagsFor(LeastWidth(size));
    flags |= kExchange.FlagsFor(slot->exchange.View().size()) | kText.FlagsFor(slot->text.View().size());
    flags |= (code ? kCode : 0) | (slot->time ? kTime : 0) | (extras ? kExtras : 0);
    out.U16(flags);
    if (code) out.U8(code);
    out.Double(slot->value);
    PutCount(out, size, kSize.Of(flags));
    out.Write(slot->exchange.chars.data(), kExchange.Of(flags));
    out.Write(slot->text.chars.data(), kText.Of(flags));
    if (slot->time) out.U32(slot->time);
    if (!extras) return;
    out.U32(slot->condition);
    out.U16(slot->extra16);
    out.U8(slot->extra8);
}

void PutNumberField(ByteWriter& out, double count, uint8_t code, uint32_t extra) {
    using namespace number;
    const auto flags = uint8_t(kPresent | kValue.FlagsFor(LeastWidth(count)) | (code ? kCode : 0) | (extra ? kExtra : 0));
    out.U8(flags);
    if (code) out.U8(code);
    PutCount(out, count, kValue.Of(flags));
    if (extra) out.U32(extra);
}

void PutValueExchangeField(ByteWriter& out, double real, uint8_t code, uint32_t extra) {
    using namespace value;
    out.U8(kPresent | kReal | (code ? kCode : 0) | (extra ? kExtra : 0));
    if (code) out.U8(code);
    out.Double(real);
    if (extra) out.U32(extra);
}

void PutVarField(ByteWriter& out, std::string_view data, uint8_t code) {
    if (data.empty() || data.size() > UINT16_MAX || !code) return out.U8(0);
    const bool isLong = data.size() > UINT8_MAX;
    out.U8(text::kPresent | (isLong ? text::kLong : 0));
    out.U8(code);
    PutCount(out, double(data.size()), isLong ? 2 : 1);
    out.Write(data.data(), data.size());
}

ShortItem ReadPriceItem(ByteReader& in, char baseCode) {
    using namespace price;
    ShortItem item{.flags = in.U16()};
    item.present = item.flags & kPresent;
    if (!item.present) return item;
    PriceField& slot = item.price;
    if (item.flags & kCode) item.code = in.U8();
    slot.value = item.flags & kReal ? in.Double() : BaseCodeToPrice(in.I32(), baseCode);
    slot.size = ReadCount(in, kSize.Of(item.flags));
    slot.exchange = FourChars(in.Text(kExchange.Of(item.flags)));
    slot.text = FourChars(in.Text(kText.Of(item.flags)));
    if (item.flags & kTime) slot.time = in.U32();
    if (item.flags & kExtras) {
        slot.condition = in.U32();
        slot.extra16 = in.U16();
        slot.extra8 = in.U8();
    }
    slot.flags = PriceField::HasValue | (kSize.Of(item.flags) ? PriceField::HasSize : 0);
    slot.flags |= (slot.exchange.View().empty() ? 0 : PriceField::HasExchange) | (slot.time ? PriceField::HasTime : 0);
    return item;
}

ShortItem ReadNumberItem(ByteReader& in) {
    using namespace number;
    ShortItem item{.flags = in.U8()};
    item.present = item.flags & kPresent;
    if (!item.present) return item;
    if (item.flags & kCode) item.code = in.U8();
    item.price.value = ReadCount(in, kValue.Of(item.flags));
    in.Skip(kExchange.Of(item.flags));
    if (item.flags & kExtra) item.price.time = in.U32();
    return item;
}

ShortItem ReadValueItem(ByteReader& in, char baseCode) {
    using namespace value;
    ShortItem item{.flags = in.U8()};
    if (item.flags & kCode) item.code = in.U8();
    item.present = item.flags & kPresent;
    if (!item.present) return item;
    item.price.value = item.flags & kReal ? in.Double() : BaseCodeToPrice(in.I32(), baseCode);
    in.Skip(kExchange.Of(item.flags));
    if (item.flags & kExtra) item.price.time = in.U32();
    return item;
}

ShortItem ReadTextItem(ByteReader& in) {
    ShortItem item{.flags = in.U8()};
    item.present = item.flags != 0;
    if (!item.present) return item;
    item.code = in.U8();
    const auto bytes = in.Take(item.flags & text::kLong ? in.U16() : in.U8());
    item.text = {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
    return item;
}
