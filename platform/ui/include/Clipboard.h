// What the user has copied last, in whatever program. Texts between the suite's own programs go over the bus.
#pragma once
#include <string>

constexpr unsigned kCtrlV = 22, kCtrlX = 24; // as WM_CHAR brings them
std::string GetCopiedText();

// What a copied picture stands for, for the suite's own windows: other programs would paste a text in place of the picture.
void AddPictureSubject(const std::string& text);
std::string GetPictureSubject(); // empty without any
