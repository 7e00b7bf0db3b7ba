// Price scales that the user has set by hand, remembered by the chart's expression. The program keeps them in ChartPrefs.dat.
#pragma once
#include "ravolt/panes/VScalePane.h"

#include <map>
#include <string>

class StreamData;

class CChartPrefPool {
public:
    const VScaleState* Lookup(const std::string& expression) const; // null: none
    void Store(const std::string& expression, const VScaleState& state) { m_items[expression] = state; }
    int GetCount() const { return int(m_items.size()); }
    void RemoveAll() { m_items.clear(); }
    void Load(StreamData& stream);
    void Save(StreamData& stream) const;

private:
    std::map<std::string, VScaleState> m_items;
};
CChartPrefPool& ChartPrefs();
std::string ChartPrefsFile();
