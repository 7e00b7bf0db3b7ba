// The number types of the suite's interfaces. Message parameters are pointer-wide; everything stored or sent has a fixed width.
#pragma once
#include <cstddef>
#include <cstdint>

using BOOL = int;
using BYTE = uint8_t;
using WORD = uint16_t;
using DWORD = uint32_t;
using UINT = uint32_t;
using LONG = int32_t;
using WPARAM = uintptr_t;
using LPARAM = intptr_t;
using LRESULT = intptr_t;
using COLORREF = uint32_t; // 0x00BBGGRR; kNoColor means "automatic" or "none"
using HWND = uint32_t;     // small numbers, counted up; 0 is "no window yet" and legal everywhere

constexpr BOOL TRUE = 1, FALSE = 0;
constexpr COLORREF kNoColor = 0xFFFFFFFF;
constexpr DWORD INFINITE = 0xFFFFFFFF;

constexpr COLORREF RGB(int r, int g, int b) { return COLORREF(r & 255) | COLORREF(g & 255) << 8 | COLORREF(b & 255) << 16; }
constexpr BYTE GetRValue(COLORREF c) { return BYTE(c); }
constexpr BYTE GetGValue(COLORREF c) { return BYTE(c >> 8); }
constexpr BYTE GetBValue(COLORREF c) { return BYTE(c >> 16); }

constexpr WORD LOWORD(uintptr_t v) { return WORD(v); }
constexpr WORD HIWORD(uintptr_t v) { return WORD(v >> 16); }
constexpr DWORD MAKELONG(uint32_t low, uint32_t high) { return (low & 0xFFFF) | high << 16; }
