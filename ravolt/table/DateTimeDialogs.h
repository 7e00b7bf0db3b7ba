// The times at which a table ends or begins. They are kept in market time, and typed in the zone that the rows show.
#pragma once
#include "ECommon/ETime.h"
#include "platform/ui/include/Dialog.h"

class StreamData;

struct DateTimeChoice {
    int32_t on = 0;
    ETime time;

    void AppendRequestParameters(std::string& expr) const;
    void Save(StreamData& stream) const;
    void Load(StreamData& stream);
    bool operator==(const DateTimeChoice&) const = default;
};

struct DateTimeRange {
    int32_t on = 0, hasStart = 0;
    ETime start, end; // 0: not chosen yet

    void AppendRequestParameters(std::string& expr) const;
    void Save(StreamData& stream) const;
    void Load(StreamData& stream);
    bool operator==(const DateTimeRange&) const = default;
};

// Each changes what it is given, and only when it ends with OK.
class DlgDateTime : public CDialog {
public:
    DlgDateTime(DateTimeChoice& choice, CWnd* parent);
    struct Values {
        int32_t on = 0;
        std::string date, time;
    };

private:
    void OnOK() override;

    DateTimeChoice& m_choice;
    Values m_values;
};

class DlgDateTime2 : public CDialog {
public:
    DlgDateTime2(DateTimeRange& range, CWnd* parent);
    struct Values { // as the pickers count: seconds since 1970, and since midnight
        int32_t on = 0, hasStart = 0;
        int64_t startDate = 0, startTime = 0, endDate = 0, endTime = 0;
    };

private:
    void OnOK() override;

    DateTimeRange& m_range;
    Values m_values;
};
