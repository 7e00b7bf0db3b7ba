// One tick, kept by value: 72 bytes in the layout of the tick server's long records.
#pragma once
#include "outside/tolbrin/PastAnswers.h"
#include "quillmod/include/ITicSet.h"

#include <array>
#include <span>

class IQuote;
class ISymbolSplitContainer;

bool CIDMatches(const CID::Id& x, const CID::Id& y);
bool CIDPrecedes(const CID::Id& x, const CID::Id& y);

class CInternalTic : public ITic {
public:
    static constexpr size_t kShortRecord = tolbrin::short_tick::kSize, kLongRecord = tolbrin::long_tick::kSize;

    CInternalTic() = default;
    explicit CInternalTic(std::span<const uint8_t, kShortRecord> record);
    explicit CInternalTic(std::span<const uint8_t, kLongRecord> record);
    explicit CInternalTic(const CID::IEvent& event) { ApplyCID(&event); }
    CInternalTic(const CInternalTic&) = default;
    CInternalTic& operator=(const CInternalTic&) = default;
    virtual ~CInternalTic() = default;

    bool BuildFromQuote(const IQuote* quote); // false when the update makes no tick
    void ApplyCID(const CID::IEvent* event);
    void ApplySplits(const ISymbolSplitContainer& splits);
    CID::Id GetIdentity() const;

    int IsQuote() const override { return !Flag(0); }
    int IsTrade() const override { return Flag(0); }
    int32_t GetTime() const override;
    int32_t GetIdTime() const override;
    int IsFormT() const override { return Flag(1); }
    int HasTypeBits() const override { return (GetFlags() & 0xF0) != 0; }
    int TestFlag12() const override { return Flag(12); }
    int TestFlag13() const override { return Flag(13); }
    int TestFlag24() const override { return Flag(24); }
    int TestFlag25() const override { return Flag(25); }
    int TestFlag8() const override { return Flag(8); }
    int TestFlag9() const override { return Flag(9); }
    int TestFlag10() const override { return Flag(10); }
    int TestFlag11() const override { return Flag(11); }
    double GetBid() const override;
    double GetAsk() const override;
    int32_t GetBidSize() const override;
    int32_t GetAskSize() const override;
    void GetAskExchg(char* buffer, int length) const override;
    void GetBidExchg(char* buffer, int length) const override;
    void GetAskCode(char* buffer, int length) const override;
    void GetBidCode(char* buffer, int length) const override;
    double GetPrice() const override { return GetBid(); }
    int32_t GetTradeSize() const override;
    int32_t GetTotalVolume() const override;
    void GetTradeExchg(char* buffer, int length) const override;
    void GetTradeCode(char* buffer, int length) const override { GetBidCode(buffer, length); }
    int IsCIDApplied() const override { return (GetFlags() & 0x1C000) != 0; }
    uint8_t GetCIDType() const override;
    CID::Id* GetCID(CID::Id* out) const override {
        *out = GetIdentity();
        return out;
    }
    uint32_t GetFlags() const override;

private:
    bool BuildQuote(const IQuote& quote);
    void SetIdentity(const CID::Id& id);
    int Flag(int bit) const { return int(GetFlags() >> bit & 1); }
    std::array<uint8_t, 72> m_payload{};
};
