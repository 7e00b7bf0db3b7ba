#include "quillmod/quotes/RecordFields.h"

#include <algorithm>

std::string ReadText(tolbrin::Block* block) {
    char text[1024];
    int size = sizeof text;
    return tolbrin::FieldText(block, text, &size) == tolbrin::kOk ? text : "";
}

std::vector<uint8_t> ReadBytes(tolbrin::Block* block) {
    int size = tolbrin::FieldSize(block);
    std::vector<uint8_t> bytes(size_t(std::max(size, 0)));
    if (tolbrin::FieldBinary(block, bytes.data(), &size) != tolbrin::kOk) bytes.clear();
    return bytes;
}

std::vector<std::string> ReadTexts(tolbrin::Block* block) {
    int size = tolbrin::FieldSize(block);
    if (size <= 0) return {};
    std::vector<const char*> buffer(size_t(size) / sizeof(char*) + 1); // the answer begins with an array of pointers
    std::vector<std::string> texts;
    const char* const* text = tolbrin::FieldList(block, buffer.data(), &size);
    for (; text && *text; ++text) texts.emplace_back(*text);
    return texts;
}
