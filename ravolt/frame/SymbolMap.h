// What the user may type for a symbol: short names of his own, from a file in the user folder, and an option's title.
#pragma once
#include <map>
#include <string>

class StreamData;

class CSymbolMap {
public:
    std::string Translate(std::string text) const; // the text itself when it is no such name
    void Load(StreamData& stream);
    void LoadFile(); // without one the map stays

private:
    std::map<std::string, std::string> m_names; // in upper case
};
