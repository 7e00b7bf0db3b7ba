// One composite symbol: its names and the chain of contracts that it stands for.
#pragma once
#include <string>

class CompositeItem {
public:
    CompositeItem(std::string first, std::string second, std::string third, std::string front, std::string chain);
    const std::string firstName, secondName, thirdName, frontText, chain;
    const std::string chainWithoutMarks; // without every "#"
};
