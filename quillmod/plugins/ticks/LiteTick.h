// A tick as session tick sets keep it: without codes and identities. What belongs to the other kind of tick reads as 0, but a trade's
// price and a quote's bid are one.
#pragma once
#include "quillmod/include/ITicSet.h"

#include <array>
#include <optional>

class IQuote;

class LiteTick final : public ITic {
public:
    enum Flag : uint32_t {
        kTrade = 1,
        kFormT = 2,
        kTypeBits = 0xF0,
        kFlag8 = 1 << 8,
        kFlag9 = 1 << 9,
        kFlag12 = 1 << 12,
        kFlag13 = 1 << 13,
        kFlag24 = 1 << 24,
        kFlag25 = 1 << 25
    };

    LiteTick(int32_t time, double price, int32_t size, uint32_t flags = kTrade)
        : m_price(price), m_time(time), m_flags(flags), m_size(size) {}
    explicit LiteTick(const ITic& source);
    static std::optional<LiteTick> FromQuote(const IQuote& quote); // none when the update brings no trade, bid or ask

    int IsQuote() const override { return !IsTrade(); }
    int IsTrade() const override { return Has(kTrade); }
    int32_t GetTime() const override { return m_time; }
    int32_t GetIdTime() const override { return m_time; }
    int IsFormT() const override { return Has(kFormT); }
    int HasTypeBits() const override { return Has(kTypeBits); }
    int TestFlag12() const override { return Has(kFlag12); }
    int TestFlag13() const override { return Has(kFlag13); }
    int TestFlag24() const override { return Has(kFlag24); }
    int TestFlag25() const override { return Has(kFlag25); }
    int TestFlag8() const override { return Has(kFlag8); }
    int TestFlag9() const override { return Has(kFlag9); }
    int TestFlag10() const override { return 0; }
    int TestFlag11() const override { return 0; }
    double GetBid() const override { return m_price; }
    double GetAsk() const override { return m_ask; }
    int32_t GetBidSize() const override { return IsQuote() ? m_size : 0; }
    int32_t GetAskSize() const override { return m_askSize; }
    void GetAskExchg(char* buffer, int length) const override { Copy(m_askExchange, buffer, length); }
    void GetBidExchg(char* buffer, int length) const override { Copy(IsQuote() ? m_exchange : Exchange{}, buffer, length); }
    void GetAskCode(char*, int) const override {}
    void GetBidCode(char*, int) const override {}
    double GetPrice() const override { return m_price; }
    int32_t GetTradeSize() const override { return IsTrade() ? m_size : 0; }
    int32_t GetTotalVolume() const override { return m_totalVolume; }
    void GetTradeExchg(char* buffer, int length) const override { Copy(IsTrade() ? m_exchange : Exchange{}, buffer, length); }
    void GetTradeCode(char*, int) const override {}
    int IsCIDApplied() const override { return 0; }
    uint8_t GetCIDType() const override { return 0; }
    CID::Id* GetCID(CID::Id* out) const override { return out; }
    uint32_t GetFlags() const override { return m_flags; }

private:
    using Exchange = std::array<char, 4>; // without an end mark when it has four letters

    int Has(Flag flag) const { return (m_flags & flag) != 0; }
    static void Copy(const Exchange& exchange, char* buffer, int length);

    double m_price = 0, m_ask = 0;
    int32_t m_time = 0;
    uint32_t m_flags = 0;
    int32_t m_size = 0, m_askSize = 0, m_totalVolume = 0; // the first one: of the trade or the bid
    Exchange m_exchange{}, m_askExchange{};               // likewise
};
static_assert(sizeof(LiteTick) <= 56, "with its share of a queue's blocks a tick is to stay within 64 bytes");
