// What the pages that the program writes itself have in common.
#pragma once
#include "platform/ui/include/WebView.h"

// Such a page starts no web engine.
inline WebOptions PlainPageOptions() { return {.maker = WebMaker::Plain, .scripts = false, .contextMenu = false, .scrollBars = false}; }

// A link names what it leads to by a number, so that no text of a headline ever stands in an address.
std::string NumberedLink(size_t number, const std::string& text);
std::optional<size_t> NumberOfLink(const std::string& address);

std::string HtmlColor(SystemColor which);
