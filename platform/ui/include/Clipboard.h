// What the user has copied last, in whatever program. Texts between the suite's own programs go over the bus.
#pragma once
#include <string>

class CBitmap;

constexpr unsigned kCtrlV = 22, kCtrlX = 24; // as WM_CHAR brings them
std::string GetCopiedText();

// The subject is what the picture stands for. Only the suite's own windows hear of it: other programs would paste a text in place of the
// picture.
void CopyPicture(const CBitmap& picture, const std::string& subject);
std::string GetPictureSubject(); // of the copied one; empty without any
