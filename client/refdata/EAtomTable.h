// Turns texts into small numbers, the atoms, and back. Atom 0 is the empty text. A table with a file keeps its numbers between runs.
#pragma once
#include "client/refdata/ESyncMultiRead.h"
#include "client/refdata/TextTable.h"

#include <vector>

class EAtomTable {
public:
    static constexpr size_t kLongestSaved = 255; // a record of the file has one byte for the length

    explicit EAtomTable(size_t longest = SIZE_MAX); // longer texts are refused
    EAtomTable(const EAtomTable&) = delete;
    EAtomTable& operator=(const EAtomTable&) = delete;

    uint32_t FindOrAdd(const char* text, bool add, bool* added = nullptr); // 0 when unknown and not added
    uint32_t Find(const char* text) { return FindOrAdd(text, false); }
    uint32_t Add(const char* text) { return FindOrAdd(text, true); }
    const char* GetString(uint32_t atom) const; // "" for an unknown one; stays valid until Empty
    uint32_t GetCount() const;                  // atoms 0 to count - 1 have been handed out
    void Empty();

    void SetFile(const std::string& path);
    [[nodiscard]] bool Save(); // leaves a file that holds everything already as it is
    bool Load();               // a missing file is no failure; after a damaged one the atoms before the damage are there

private:
    uint32_t AddText(std::string_view text, bool& added);
    int ReadFile(const std::string& bytes); // 0, or where it failed

    mutable ESyncMultiRead m_lock;
    TextTable m_texts;
    std::vector<uint32_t> m_free; // numbers without a text, the last one is reused first
    const size_t m_longest;
    std::string m_file;
    bool m_changed = true; // the file lacks something
};
