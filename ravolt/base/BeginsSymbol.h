#pragma once

// Of a character typed into a window. A letter that no symbol has counts, too: without it the rest would be another stock's symbol.
constexpr bool BeginsSymbol(unsigned character) { return (character >= '$' && character <= 'z') || character >= 0x80; }
