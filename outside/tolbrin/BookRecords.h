// The messages of order books: where the library writes each part of a row and its callers read it. Every exchange has its own.
#pragma once

namespace tolbrin {

constexpr int kBookStatus = 65; // of an empty book it is the only message

struct BookRecord {
    static constexpr int kNone = -1;
    static constexpr int kIsUpdateAt = 4; // in the head of the message, which the records follow
    enum SideBits { kOnBid = 1, kOnAsk = 2, kFromSingleBook = 8, kFromArca = 0x20 };

    int kind, size;
    int headSize = 8;
    int side = kNone, sideBits = kNone; // as a letter, or as bits beside those of the source
    int participant = kNone, participantWidth = 32;
    int price, amount, askShift = 0; // the asks' price and size may stand behind those of the bids
    int unitCode = kNone;            // with it the price is a whole number of units
    int time, action = kNone, present = kNone;
    int level = kNone, orders = kNone, orderNumber = kNone, market = kNone, shown = kNone;
    int condition = kNone, markA = kNone, markB = kNone, quoteKind = kNone, liquidity = kNone;
};

// clang-format off
constexpr BookRecord Level2Record(int kind, int size, int headSize) {
    return {.kind = kind, .size = size, .headSize = headSize, .sideBits = 0, .participant = 4, .price = 36, .amount = 40, .askShift = 8,
            .unitCode = 59, .time = 52, .present = 58, .condition = 59, .markA = 56, .markB = 57};
}
constexpr BookRecord kLevel2Record = Level2Record(36, 64, 8), kLongHeadLevel2Record = Level2Record(55, 64, 12),
                     kBulletinBoardRecord = Level2Record(47, 68, 8);
constexpr BookRecord kOlderTotalViewRecord{.kind = 50, .size = 72,
    .side = 0, .participant = 1, .participantWidth = 39, .price = 40, .amount = 48, .time = 56, .action = 60, .markA = 52};
constexpr BookRecord kTotalViewRecord{.kind = 64, .size = 72,
    .side = 0, .participant = 1, .participantWidth = 39, .price = 40, .amount = 48, .time = 60, .action = 64, .markA = 56};
constexpr BookRecord kEcnRecord{.kind = 56, .size = 96,
    .sideBits = 52, .participant = 0, .price = 32, .amount = 40, .time = 44, .action = 48};
constexpr BookRecord kNyseRecord{.kind = 57, .size = 40,
    .side = 0, .price = 8, .amount = 16, .time = 24, .action = 28};
constexpr BookRecord kNyseLiquidityRecord{.kind = 62, .size = 48,
    .side = 1, .price = 8, .amount = 16, .time = 24, .action = 28, .liquidity = 0};
constexpr BookRecord kCbotRecord{.kind = 59, .size = 32,
    .side = 4, .price = 8, .amount = 12, .unitCode = 16, .time = 20, .action = 24, .level = 0, .condition = 16};
constexpr BookRecord kCmeRecord{.kind = 61, .size = 36, .headSize = 12,
    .side = 4, .price = 8, .amount = 12, .unitCode = 20, .time = 24, .action = 28, .level = 0, .orders = 16, .condition = 20};
constexpr BookRecord kLseRecord{.kind = 66, .size = 80,
    .side = 36, .participant = 4, .price = 40, .amount = 48, .time = 52, .action = 74, .level = 0, .condition = 72};
constexpr BookRecord kOtcRecord{.kind = 67, .size = 72,
    .side = 32, .participant = 0, .price = 40, .amount = 48, .time = 56, .action = 62, .shown = 60, .condition = 52, .quoteKind = 61};
constexpr BookRecord kEuronextRecord{.kind = 68, .size = 56,
    .side = 0, .price = 8, .amount = 16, .time = 28, .action = 49, .level = 4, .condition = 24};
constexpr BookRecord kTsxRecord{.kind = 71, .size = 40,
    .side = 8, .price = 0, .amount = 12, .time = 24, .action = 28, .orders = 16, .market = 20, .condition = 21};
constexpr BookRecord kTsxBookRecord{.kind = 87, .size = 72,
    .side = 36, .participant = 4, .price = 40, .amount = 48, .time = 56, .action = 60, .orderNumber = 0, .market = 53, .condition = 54};
// clang-format on

} // namespace tolbrin
