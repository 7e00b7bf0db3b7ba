// The numbers by which hosts and operators talk about a LevelIISet.
#pragma once
#include <cstdint>

namespace LevelII {

enum Side { kAsk = 0, kBid = 1 };
enum Notice { kState = 0, kBook = 1, kRow = 2, kRefused = 3 };
enum Field : int16_t { kTime, kPrice, kSize, kId, kPriceType, kIndicator, kSizeDirection, kPriceDirection };

} // namespace LevelII
