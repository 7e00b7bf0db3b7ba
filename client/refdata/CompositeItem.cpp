#include "client/refdata/CompositeItem.h"

#include <algorithm>

static std::string WithoutMarks(std::string text) {
    std::erase(text, '#');
    return text;
}

CompositeItem::CompositeItem(std::string first, std::string second, std::string third, std::string front, std::string chainText)
    : firstName(std::move(first)), secondName(std::move(second)), thirdName(std::move(third)), frontText(std::move(front)),
      chain(std::move(chainText)), chainWithoutMarks(WithoutMarks(chain)) {}
