// Decides which symbols of a hot list pass a filter. Each is decided once, by its first quote, and stays so for as long as it is listed.
#pragma once
#include "ravolt/sheet/HotListChoice.h"

#include <memory>
#include <vector>

struct HotListEntry {
    std::string symbol, value;
};

class CHotlistWrapperItem;

class CHotlistWrapper {
public:
    CHotlistWrapper();
    ~CHotlistWrapper();

    void SetFilter(const HotListFilter& filter); // forgets all symbols
    void SetEntries(const std::vector<HotListEntry>& entries, uint32_t tick);
    bool EvaluateFilters(uint32_t tick);       // true when all are decided, or when the filter's time limit says so
    std::vector<HotListEntry> Passing() const; // with those that are not decided

private:
    HotListFilter m_filter;
    std::vector<std::unique_ptr<CHotlistWrapperItem>> m_items; // in the list's order
    uint32_t m_startTick = 0;
};
