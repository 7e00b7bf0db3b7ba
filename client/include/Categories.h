// The letters by which the market sorts its symbols, as quotes have them in the field Snap::Category.
#pragma once
#include <cstdint>

constexpr bool IsStock(uint32_t category) { return category == 'B'; }
constexpr bool IsFund(uint32_t category) { return category == 'K' || category == 'L'; } // a mutual or a money fund
