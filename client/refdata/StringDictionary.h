// Gives texts lasting numbers from 1 on; a number is never used twice, also not after Clear. Safe for all threads.
#pragma once
#include "client/refdata/ESyncMultiRead.h"
#include "client/refdata/TextTable.h"

class StringDictionary {
public:
    uint32_t GetId(const std::string& text, bool add); // 0: unknown
    std::string GetString(uint32_t id) const;          // "" when unknown
    void Clear();

private:
    mutable ESyncMultiRead m_lock;
    TextTable m_texts{1};
};
