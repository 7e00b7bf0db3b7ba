// One test of an unattended run: writes the finished records of a set as lines of text. Owns the set; the run owns the test.
#pragma once
#include "client/include/TRecordSet.h"

#include <optional>
#include <string>

struct DataTestSpec {
    std::string outputPath, expression;
    int32_t recordCount = 0;
    int64_t durationMs = 0; // for which updates are collected after the first full answer

    // "name=expression[count]" or "name=expression[count,h:m:s]"; nothing for any other line
    static std::optional<DataTestSpec> Parse(const std::string& line);
};

class DataTest : private ITRecSetSink {
public:
    DataTest(DataTestSpec spec, TRecordSet& set);
    virtual ~DataTest();
    DataTest(const DataTest&) = delete;
    DataTest& operator=(const DataTest&) = delete;

    void Poll(); // each second: not every answer comes with a reset
    bool HasEnded() const;
    const std::string& OutputPath() const { return m_spec.outputPath; }
    const std::string& Output() const { return m_output; }

private:
    void OnChange(TRecordSet* set, int code, int32_t first, int32_t last) override;
    void WriteHeader();
    std::string FieldText(int32_t record, int16_t field) const;
    void WriteRecordsBefore(int32_t first, int32_t last);

    const DataTestSpec m_spec;
    TRecordSet& m_set;
    const uint64_t m_startTick;
    std::optional<uint64_t> m_endTick; // known from the first full answer on
    std::string m_output;
    int16_t m_fieldCount = 0;
    int32_t m_nextRow = 1;
};
