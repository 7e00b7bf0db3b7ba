// One test of an unattended run: writes the finished records of a set as lines of text. Owns the set; the run owns the test.
#pragma once
#include "ECommon/ETime.h"
#include "client/include/TRecordSet.h"

#include <optional>
#include <string>
#include <vector>

struct DataTestSpec {
    std::string outputPath, expression;
    int32_t recordCount = 0;
    int64_t durationMs = 0; // for which updates are collected after the first full answer
    int line = 0;           // of the list

    // "name=expression[count]" or "name=expression[count,h:m:s]"; nothing for any other line
    static std::optional<DataTestSpec> Parse(const std::string& line);
};

class DataTest : private ITRecSetSink {
public:
    DataTest(DataTestSpec spec, TRecordSet& set);
    ~DataTest();
    DataTest(const DataTest&) = delete;
    DataTest& operator=(const DataTest&) = delete;

    void Poll(); // each second
    bool IsCollecting() const { return m_endTick.has_value(); }
    bool HasEnded() const { return m_hasEnded; } // after an outage only when it has what was missed, or that doesn't come
    bool LacksRecords() const;
    bool HasRecords() const { return m_rows > 0; }
    bool HasRowsToSave() const;
    int Save(); // the whole file anew, so that it never ends in half a row; answers a FileError
    const DataTestSpec& Spec() const { return m_spec; }

private:
    struct Place { // of a record, whose number changes when ticks are put in behind it
        ETime time;
        int32_t amongThose = 0; // of that time
    };
    void OnChange(TRecordSet* set, int code, int32_t a, int32_t b) override;
    ETime TimeOf(int32_t record) const;
    int32_t FirstAt(ETime time) const;
    bool IsTicks() const { return m_set.GetIntervalDWord() == ETime::kTicks; }
    void Collect(int32_t last);
    void WriteHeader();
    bool FindFirstRow(int32_t last); // false: older records are on their way
    bool HasValue(int32_t record) const;
    ETime EndOf(int32_t record) const;
    bool IsFinished(int32_t record, int32_t last) const;
    bool AwaitsLastTrades(int32_t last) const;
    std::string FieldText(int32_t record, int16_t field) const;
    std::string TimeText(int32_t record) const;
    void WriteFinished(int32_t last);
    void WriteAgain();

    const DataTestSpec m_spec;
    TRecordSet& m_set;
    const int32_t m_warmUp;          // records before the first row
    std::vector<TRecordSet*> m_days; // of days and longer records; only their sessions are asked for
    const uint64_t m_startTick;
    std::optional<uint64_t> m_endTick; // known from the first full answer on
    bool m_hasEnded = false;
    ETime m_collectedTime;         // the market's, when records were last looked at
    uint64_t m_wholeTick = 0;      // when what an outage has cost will have come
    std::optional<ETime> m_end;    // newer ticks are left out, as are bars that end later
    std::vector<int16_t> m_fields; // those with a title, each a column
    std::string m_output;
    bool m_foundRow = false;
    int32_t m_next = 0;              // the first record that is not written
    Place m_firstRow;                // its record's
    bool m_isRenewed = false;        // records have come among those that are written
    std::optional<int32_t> m_oldest; // the first record that was there when older ones were asked for
    int m_rows = 0;
    size_t m_savedSize = 0;
    uint64_t m_nextSaveTick = 0;
};
