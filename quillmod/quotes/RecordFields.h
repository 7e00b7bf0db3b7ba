// Values of the field under a record block's cursor, in the size that the field tells.
#pragma once
#include "outside/tolbrin/tolbrin.h"

#include <string>
#include <vector>

std::string ReadText(tolbrin::Block* block); // all three are empty when the field is of another format
std::vector<uint8_t> ReadBytes(tolbrin::Block* block);
std::vector<std::string> ReadTexts(tolbrin::Block* block);
