// The market makers' quotes that count as stale, for all depth windows together. Never stored. Whoever changes it outside a window's own
// sort posts WM_REFRESH_DEPTH_WINDOWS to the frame.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>

enum class BookSide { Bid, Ask };
enum class Staleness : uint8_t { None, Manual, Automatic };

// Texts match in any case of letters.
struct MakerQuote {
    BookSide side = BookSide::Bid;
    std::string_view expression, maker;
    double price = 0;
    uint32_t time = 0;
    uint16_t order = 0; // tells those of one maker apart
};

class CPenaltyBox {
public:
    struct Item {
        Staleness staleness = Staleness::None;
        std::string expression, maker;
        double price = 0;
        uint32_t time = 0; // 0 until the quote has been looked up

        // Times count in steps of two seconds, so another price may be the only sign that the maker has quoted again.
        bool IsAbout(const MakerQuote& quote) const { return quote.time == time && quote.price == price; }
    };

    void Stale(const MakerQuote& quote, Staleness staleness);
    void ToggleManual(const MakerQuote& quote);  // an automatic entry becomes a manual one
    const Item* Lookup(const MakerQuote& quote); // the order's entry, also when it is about an earlier quote
    std::string GetStalenessInfo(const MakerQuote& quote) const;
    size_t Count() const { return m_items.size(); }

    void Unstale(const MakerQuote& quote);
    void UnstaleExpression(std::string_view expression);
    void ClearManual() { Clear(Staleness::Manual); }
    void ClearAuto() { Clear(Staleness::Automatic); }
    void Shutdown(); // empties it for good

private:
    const std::string& KeyOf(const MakerQuote& quote) const; // holds until the next call
    void Clear(Staleness staleness);

    std::unordered_map<std::string, Item> m_items; // by expression, side, order and maker
    mutable std::string m_key;                     // spares each row of a sort an allocation
    bool m_shutDown = false;
};

CPenaltyBox& PenaltyBox();
