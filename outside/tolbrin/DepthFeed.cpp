#include "outside/tolbrin/DepthFeed.h"

#include "platform/core/include/Bytes.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace tolbrin {

// Where a book's records keep each part of a row; by default nowhere.
struct BookLayout {
    static constexpr int kNone = -1;
    Book book;
    int flag = 0;     // tells books apart that are asked for alike
    const char* name; // in the line protocol
    int kind, size;
    int headSize = 8;
    int side = kNone, sideBits = kNone; // as a letter, or as a bit beside those of the source
    int source = 0;
    int participant = kNone, participantWidth = 32;
    int price, amount, askShift = 0; // the asks' price and size may stand behind those of the bids
    int unitCode = kNone;            // with it the price is a whole number of units
    int time, action = kNone, present = kNone;
    int level = kNone, orders = kNone, market = kNone, shown = kNone;
};

namespace {

constexpr int kNone = BookLayout::kNone;
// clang-format off
constexpr BookLayout kLayouts[] = {
    {.book = Book::Nasdaq, .name = "nasdaq", .kind = 36, .size = 64,
     .sideBits = 0, .participant = 4, .price = 36, .amount = 40, .askShift = 8, .unitCode = 59, .time = 52, .present = 58},
    {.book = Book::TotalView, .name = "totalview", .kind = 64, .size = 72,
     .side = 0, .participant = 1, .participantWidth = 39, .price = 40, .amount = 48, .time = 60, .action = 64},
    {.book = Book::OpenView, .name = "openview", .kind = 64, .size = 72,
     .side = 0, .participant = 1, .participantWidth = 39, .price = 40, .amount = 48, .time = 60, .action = 64},
    {.book = Book::Ecn, .flag = 0x20, .name = "arca", .kind = 56, .size = 96,
     .sideBits = 52, .source = 0x20, .participant = 0, .price = 32, .amount = 40, .time = 44, .action = 48},
    {.book = Book::Ecn, .flag = 8, .name = "singlebook", .kind = 56, .size = 96,
     .sideBits = 52, .source = 8, .participant = 0, .price = 32, .amount = 40, .time = 44, .action = 48},
    {.book = Book::NyseOpen, .name = "nyse", .kind = 57, .size = 40,
     .side = 0, .price = 8, .amount = 16, .time = 24, .action = 28},
    {.book = Book::Cbot, .name = "cbot", .kind = 59, .size = 32,
     .side = 4, .price = 8, .amount = 12, .unitCode = 16, .time = 20, .action = 24, .level = 0},
    {.book = Book::Cme, .name = "cme", .kind = 61, .size = 36,
     .headSize = 12, .side = 4, .price = 8, .amount = 12, .unitCode = 20, .time = 24, .action = 28, .level = 0, .orders = 16},
    {.book = Book::Lse, .name = "lse", .kind = 66, .size = 80,
     .side = 36, .participant = 4, .price = 40, .amount = 48, .time = 52, .action = 74, .level = 0},
    {.book = Book::Otc, .name = "otc", .kind = 67, .size = 72,
     .side = 32, .participant = 0, .price = 40, .amount = 48, .time = 56, .action = 62, .shown = 60},
    {.book = Book::Euronext, .name = "euronext", .kind = 68, .size = 56,
     .side = 0, .price = 8, .amount = 16, .time = 28, .action = 49, .level = 4},
    {.book = Book::Tsx, .flag = 2, .name = "tsx", .kind = 71, .size = 40,
     .side = 8, .price = 0, .amount = 12, .time = 24, .action = 28, .orders = 16, .market = 20},
    {.book = Book::Tsx, .flag = 1, .name = "tsxbook", .kind = 87, .size = 72,
     .side = 36, .participant = 4, .price = 40, .amount = 48, .time = 56, .action = 60, .market = 53},
};
// clang-format on

const BookLayout* FindLayout(Book book, int flag) {
    for (const BookLayout& layout : kLayouts)
        if (layout.book == book && layout.flag == flag) return &layout;
    return nullptr;
}

enum Side { kBid = 1, kAsk = 2 };

struct BookRow {
    bool bid = false;
    char action = 'A';
    std::string_view participant;
    int64_t price = 0;
    uint32_t size = 0, time = 0, level = 0, orders = 0;
};

void PutRow(const BookLayout& layout, const BookRow& row, double unit, char unitCode, uint8_t* out) {
    const auto put = [&](int at, uint32_t value) {
        if (at != kNone) Put32le(out + at, value);
    };
    const auto mark = [&](int at, char value) {
        if (at != kNone) out[at] = uint8_t(value);
    };
    const int shift = row.bid ? 0 : layout.askShift;
    if (layout.unitCode != kNone)
        Put32le(out + layout.price + shift, uint32_t(row.price));
    else
        PutDoubleLe(out + layout.price, double(row.price) * unit);
    put(layout.amount + shift, row.size);
    put(layout.time, row.time);
    put(layout.level, row.level);
    put(layout.orders, row.orders);
    put(layout.sideBits, uint32_t((row.bid ? kBid : kAsk) | layout.source));
    mark(layout.side, row.bid ? 'B' : 'A');
    mark(layout.action, row.action);
    mark(layout.present, row.action != 'D');
    mark(layout.unitCode, unitCode);
    mark(layout.market, 'T');
    mark(layout.shown, 'Y');
    if (layout.participant != kNone)
        std::copy_n(row.participant.begin(), std::min<size_t>(row.participant.size(), size_t(layout.participantWidth) - 1),
                    out + layout.participant);
}

} // namespace

void DepthFeed::OpenBook(Book book, int flag, const std::string& symbol) {
    CloseBook(book, flag, symbol);
    const BookLayout* layout = FindLayout(book, flag);
    if (!layout) return;
    const auto opened = std::make_shared<OpenedBook>(OpenedBook{layout, symbol});
    m_books[{book, flag, symbol}] = opened;
    WithInstrument(symbol, [this, key = std::tuple(book, flag, symbol), opened](const Instrument& instrument) {
        const auto still = m_books.find(key);
        if (!instrument.known || still == m_books.end() || still->second != opened) return;
        opened->instrument = instrument;
        opened->question = m_line.Follow(Format("BOOK\t%s\t%s", opened->layout->name, opened->symbol),
                                         [this, opened](std::string_view row) { TakeRow(*opened, row); });
    });
}

void DepthFeed::CloseBook(Book book, int flag, const std::string& symbol) {
    const auto found = m_books.find({book, flag, symbol});
    if (found == m_books.end()) return;
    m_line.Stop(found->second->question);
    m_books.erase(found);
}

void DepthFeed::OnClosed() {
    LineFeed::OnClosed();
    m_books.clear(); // the caller opens them again when it hears that the feed is back
}

void DepthFeed::TakeRow(OpenedBook& book, std::string_view text) {
    const BookLayout& layout = *book.layout;
    RowReader in(text);
    const bool change = in.Text() == "change";
    const bool last = in.Number() == 0;
    BookRow row;
    row.bid = in.Text() == "B";
    const std::string_view action = in.Text();
    if (!action.empty()) row.action = action[0];
    row.participant = in.Text();
    row.price = in.Number();
    row.size = uint32_t(in.Number());
    row.time = uint32_t(in.Number());
    row.level = uint32_t(in.Number());
    row.orders = uint32_t(in.Number());

    if (book.records.empty()) {
        book.records.resize(size_t(layout.headSize));
        Put32le(&book.records[4], change);
    }
    book.records.resize(book.records.size() + size_t(layout.size));
    PutRow(layout, row, book.instrument.unit, book.instrument.unitCode, &book.records[book.records.size() - size_t(layout.size)]);
    if (!last) return;
    Post({layout.kind, 0, book.symbol, std::move(book.records)});
    book.records.clear();
}

} // namespace tolbrin
