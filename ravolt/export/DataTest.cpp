#include "ravolt/export/DataTest.h"

#include "ECommon/EPrice.h"
#include "ECommon/ETime.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/TableWriter.h"

constexpr int kRecordsChanged = 1, kReset = 2;
constexpr uint64_t kQuoteWaitMs = 10000;

std::optional<DataTestSpec> DataTestSpec::Parse(const std::string& line) {
    const size_t equals = line.find('='), bracket = line.find('[', equals);
    if (line.starts_with('#') || bracket == line.npos) return {};
    DataTestSpec spec{PathJoin(GetProgramFolder(), Trim(line.substr(0, equals))), Trim(line.substr(equals + 1, bracket - equals - 1)),
                      ParseInt(line.substr(bracket + 1))};
    if (const size_t comma = line.find(',', bracket); comma != line.npos) {
        std::vector<std::string> parts = Split(line.substr(comma + 1), ':');
        parts.resize(3);
        for (const std::string& part : parts) spec.durationMs = spec.durationMs * 60 + std::max(ParseInt(part), 0) * int64_t(1000);
    }
    return spec;
}

DataTest::DataTest(DataTestSpec spec, TRecordSet& set) : m_spec(std::move(spec)), m_set(set), m_startTick(TickCount64()) {
    WriteHeader();
    m_set.SetSink(this);
    m_set.Init(m_spec.recordCount, 0);
}

DataTest::~DataTest() { ArkwellClient::DeleteTRecordSet(&m_set); }

// Some sets answer for every field beyond their last with the title of the first.
void DataTest::WriteHeader() {
    m_output = "Bar,Date,Time,";
    std::string firstTitle;
    for (char title[256]; m_set.GetFieldTitle(m_fieldCount, title, sizeof title); ++m_fieldCount) {
        if (m_fieldCount == 0)
            firstTitle = title;
        else if (title == firstTitle)
            break;
        m_output += m_fieldCount ? std::string(",") + title : title;
    }
    m_output += '\n';
}

void DataTest::Poll() {
    if (m_endTick || m_set.IsRequestPending()) return;
    int32_t first = 0, last = 0;
    if (m_set.GetRecRange(&first, &last)) {
        // Bars may be there before the quote, which tells how their prices are written, and the float that some studies need.
        const bool quoteMayCome = TickCount64() - m_startTick < kQuoteWaitMs;
        if (quoteMayCome && m_set.GetPriceType(0) == kPriceUndefined) return;
        WriteRecordsBefore(first, last);
        if (quoteMayCome && m_nextRow == 1) return;
    }
    m_endTick = TickCount64() + uint64_t(m_spec.durationMs);
}

bool DataTest::HasEnded() const { return m_endTick && TickCount64() >= *m_endTick; }

void DataTest::OnChange(TRecordSet*, int code, int32_t first, int32_t last) {
    if (code == kReset && m_set.GetRecRange(&first, &last)) Poll();
    if (code == kRecordsChanged && m_endTick && !HasEnded()) WriteRecordsBefore(first, last);
}

std::string DataTest::FieldText(int32_t record, int16_t field) const {
    if (double value = 0; m_set.GetPriceType(field) == kPriceUndefined && m_set.GetRecDouble(record, field, &value))
        return Format("%.10g", value);
    char text[256] = "";
    return m_set.GetRecString(record, field, text, sizeof text) ? text : "";
}

// The record before a changed one is finished.
void DataTest::WriteRecordsBefore(int32_t first, int32_t last) {
    m_set.EnterRead();
    for (int32_t record = first - 1; record < last; ++record) {
        TableWriter fields(','); // a volume may hold commas itself
        bool hasValue = false;
        for (int16_t field = 0; field < m_fieldCount; ++field) {
            const std::string text = FieldText(record, field);
            fields.Cell(text);
            hasValue |= !text.empty();
        }
        uint32_t time = 0;
        m_set.GetETime(record, TRecordSet::OpenTime, &time);
        if (hasValue) m_output += Format("%d,%s,%s\n", m_nextRow++, ETime(time).FormatShort(), fields.Text());
    }
    m_set.LeaveRead();
}
