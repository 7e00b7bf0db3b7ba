// Symbols that stand for all that a source of news sends, such as DJ:100. Only the headlines window knows them.
#pragma once
#include <optional>
#include <string>

std::optional<std::string> WholeFeedOf(const std::string& symbol); // of any symbol with a source's prefix; none for the others
