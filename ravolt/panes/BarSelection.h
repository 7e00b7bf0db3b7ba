// The bars of a chart that the user has selected. They blink: half of the time they have their plain colour.
#pragma once
#include "client/include/TRecordSet.h"
#include "ravolt/panes/HitTester.h"

class BarSelection : public CSelectionSet {
public:
    bool Select(int32_t record);   // or release it; did the selection change, as in the next?
    bool SelectTo(int32_t record); // from the one that was clicked last
    bool Apply(int32_t record, COLORREF& color) const { return !m_bBlinkPhase && CSelectionSet::Apply(record, color); }
    bool Blink(); // false: it has ended, as nothing is selected any more

private:
    int32_t m_nSelectAnchor = kNoRecord;
    bool m_bBlinkPhase = false;
};
