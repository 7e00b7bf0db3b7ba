// Formatted text as programs stream it in: bold, italic, faces, sizes, paragraphs and indents. Words it doesn't know are skipped.
#pragma once
#include <string_view>

class QTextDocument;

void ReadRtf(std::string_view text, QTextDocument& document);
