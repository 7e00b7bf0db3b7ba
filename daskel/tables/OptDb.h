// The option database: roots, their underlyings and their options, read from a text file. Part of the reference tables.
#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <vector>

class CLastRecType;

class COptDb {
public:
    struct Option {
        std::string symbol, underlying;
        std::string text119, text121, text122, text124;
        char side = 0; // 'C' or 'P'
        double strike = 0;
        uint8_t byte125 = 0;
        int32_t long126 = 0, long127 = 0;
        int month = 0;
    };

    bool Open(const std::string& path); // drops what was loaded
    bool IsLoaded() const { return m_loaded; }

    bool HasRoot(std::string_view root) const { return m_roots.contains(root); }
    const Option* FindOption(std::string_view symbol) const;
    const Option* FindByDescription(std::string_view text) const; // like "IBM JAN100C"

    // Each starts the record anew, and answers whether it had something to tell.
    bool FillOptionRecord(std::string_view symbol, CLastRecType& record) const;
    bool AnswerLongToShort(std::string_view text, CLastRecType& record) const;
    bool AnswerRootList(std::string_view root, CLastRecType& record) const;

private:
    struct Underlying {
        std::string description;
        double first = 0, second = 0;
        std::vector<int32_t> numbers;
    };

    bool ReadLine(std::string_view line);
    const std::vector<std::string>* GetOptions(std::string_view underlying) const;

    bool m_loaded = false;
    std::map<std::string, std::vector<std::string>, std::less<>> m_roots; // the names of the underlyings
    std::map<std::string, Underlying, std::less<>> m_underlyings;
    std::map<std::string, Option, std::less<>> m_options;
    std::map<std::string, std::vector<std::string>, std::less<>> m_optionsOfUnderlying;
};
