#include "outside/tolbrin/DepthFeed.h"

#include "outside/tolbrin/BookRecords.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace tolbrin {

struct BookLayout : BookRecord {
    Book book;
    const char* name; // in the line protocol
    int flag = 0;     // tells books apart that are asked for alike
};

namespace {

constexpr int kNone = BookRecord::kNone;
constexpr BookLayout kLayouts[] = {
    {kLevel2Record, Book::Nasdaq, "nasdaq"},
    {kTotalViewRecord, Book::TotalView, "totalview"},
    {kTotalViewRecord, Book::OpenView, "openview"},
    {kEcnRecord, Book::Ecn, "arca", BookRecord::kFromArca},
    {kEcnRecord, Book::Ecn, "singlebook", BookRecord::kFromSingleBook},
    {kNyseRecord, Book::NyseOpen, "nyse"},
    {kCbotRecord, Book::Cbot, "cbot"},
    {kCmeRecord, Book::Cme, "cme"},
    {kLseRecord, Book::Lse, "lse"},
    {kOtcRecord, Book::Otc, "otc"},
    {kEuronextRecord, Book::Euronext, "euronext"},
    {kTsxRecord, Book::Tsx, "tsx", 2},
    {kTsxBookRecord, Book::Tsx, "tsxbook", 1},
};

const BookLayout* FindLayout(Book book, int flag) {
    for (const BookLayout& layout : kLayouts)
        if (layout.book == book && layout.flag == flag) return &layout;
    return nullptr;
}

struct BookRow {
    bool bid = false;
    char action = 'A';
    std::string_view participant;
    int64_t price = 0;
    uint32_t size = 0, time = 0, level = 0, orders = 0;
};

bool EndsBatch(std::string_view row) {
    RowReader in(row);
    in.Text(); // full or change
    return in.Number() == 0;
}

BookRow ReadRow(std::string_view text) {
    RowReader in(text);
    in.Text(); // full or change
    in.Text(); // rows still to come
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
    return row;
}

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
    put(layout.sideBits, uint32_t((row.bid ? BookRecord::kOnBid : BookRecord::kOnAsk) | layout.flag));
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
    AskForRows({book, flag, symbol}, opened, 0);
}

void DepthFeed::AskForRows(const BookKey& key, const std::shared_ptr<OpenedBook>& opened, int failures) {
    WithInstrument(opened->symbol, [=, this](const Instrument& instrument) {
        const auto still = m_books.find(key);
        if (still == m_books.end() || still->second != opened) return;
        opened->instrument = instrument;
        m_line.Stop(opened->question);
        if (instrument.known)
            opened->question = m_line.FollowBatches(Format("BOOK\t%s\t%s", opened->layout->name, opened->symbol), EndsBatch,
                                                    [this, opened](const Answer& batch) {
                                                        if (!batch.rows.empty()) PostRows(*opened, batch.rows);
                                                    });
        // The market sends no row of an empty book. It answers in turn, so the next answer tells that there was none.
        m_line.Ask("PING", [=, this](const Answer& answer) {
            if (opened->hasRows || TriesAgain(answer, failures, [=, this] { AskForRows(key, opened, failures + 1); })) return;
            if (opened->instrument.known) Post({kBookStatus, 0, opened->symbol, {}});
        });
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

void DepthFeed::PostRows(OpenedBook& book, std::string_view rows) {
    book.hasRows = true;
    const BookLayout& layout = *book.layout;
    std::vector<uint8_t> records(size_t(layout.headSize) + size_t(std::ranges::count(rows, '\n')) * size_t(layout.size));
    Put32le(&records[BookRecord::kIsUpdateAt], rows.starts_with("change\t"));
    uint8_t* out = records.data() + layout.headSize;
    ForEachRow(rows, [&](std::string_view text) {
        PutRow(layout, ReadRow(text), book.instrument.unit, book.instrument.unitCode, out);
        out += layout.size;
    });
    Post({layout.kind, 0, book.symbol, std::move(records)});
}

} // namespace tolbrin
