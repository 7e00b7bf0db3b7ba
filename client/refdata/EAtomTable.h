// Turns texts into small numbers, the atoms, and back. Atom 0 is the empty text. A table with a file keeps its numbers between runs.
#pragma once
#include "client/refdata/ESyncMultiRead.h"
#include "client/refdata/TextTable.h"

#include <vector>

class EAtomTable {
public:
    EAtomTable();
    EAtomTable(const EAtomTable&) = delete;
    EAtomTable& operator=(const EAtomTable&) = delete;

    // 0 when unknown and not added, and for a text that the table's file could not hold. A fixed number is demanded by Load only.
    uint32_t FindOrAdd(const char* text, bool add, bool* added = nullptr, uint32_t fixedAtom = 0);
    uint32_t Find(const char* text) { return FindOrAdd(text, false); }
    uint32_t Add(const char* text) { return FindOrAdd(text, true); }
    const char* GetString(uint32_t atom) const; // "" for an unknown one; stays valid until Empty
    uint32_t GetCount() const;                  // atoms 0 to count - 1 have been handed out
    void Empty();

    void SetFile(const std::string& path) { m_file = path; }
    bool Save(); // writes what is new
    bool Load();

private:
    mutable ESyncMultiRead m_lock;
    TextTable m_texts;
    std::vector<uint32_t> m_free; // numbers without a text, the last one is reused first
    uint32_t m_firstUnsaved = 1;
    std::string m_file;
};
