#include "ravolt/sheet/SheetMeaning.h"

#include <algorithm>

void SheetMeaning::NoteKey(UINT key, bool isCombined) {
    constexpr UINT kSideways[] = {VK_LEFT, VK_RIGHT, VK_TAB}, kFar[] = {VK_HOME, VK_END, VK_PRIOR, VK_NEXT};
    const bool isSideways = std::ranges::count(kSideways, key), isFar = std::ranges::count(kFar, key);
    m_hasGoneSideways |= isSideways;
    if (isSideways || isFar || (key == VK_SPACE && isCombined))
        m_mayMeanOtherCell = true;
    else if (key != VK_DELETE)
        m_mayMeanOtherCell = false; // he follows the frame
}

// At the end of a list Up leads to the stock that he has just typed, unless a sort has taken that elsewhere.
void SheetMeaning::NoteWayUp(const QuoteRecord* reached) { m_mayMeanOtherCell |= reached != m_written; }

// The next row may get its place in memory, and wasn't written by him.
void SheetMeaning::NoteDeletion(const QuoteRecord* stock) {
    m_hasTakenBack = stock && stock == m_written;
    if (stock == m_written) m_written = nullptr;
    if (stock == m_commented) m_commented = nullptr;
}

void SheetMeaning::NoteRowClick() {
    m_mayMeanOtherCell = m_hasGoneSideways = false;
    m_commented = nullptr;
}
