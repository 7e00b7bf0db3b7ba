// Turns the markup of the credits into placed pieces. Tags: font, a, img, hr, br, p, vspace and hspace; "&lt;" and "&amp;" stand for their
// characters, and all else outside tags for itself.
#pragma once
#include "platform/ui/include/DC.h"

#include <string>
#include <vector>

struct CreditsLook {
    CFont font;
    COLORREF color = kNoColor, background = kNoColor;
};

// A run of text, a picture in a border of its background colour, or only that colour: a rule.
struct CreditsPiece {
    CRect rect;
    std::string text;
    const CBitmap* picture = nullptr;
    CreditsLook look, hoverLook;
    std::string link;
};

struct CreditsLayout {
    std::vector<CreditsPiece> pieces;
    int height = 0;
};

CreditsLayout LayOutCredits(std::string_view markup, int width);
std::string CreditsText(std::string text); // makes any text safe to stand in markup, also between single quotes
