// Settings that a document may have for itself, and the times of headlines, which follow them.
#pragma once
#include "brimlet/base/Settings.h"

#include <ctime>

class CGlimberDocument;

// The document's own value, else the program's. A null document has none of its own.
int GetDocSettingInt(const CGlimberDocument* document, SettingId id);
void SetDocSettingInt(CGlimberDocument& document, SettingId id, int value);

// Reads the settings and the date once: make one for each paint, not for each row.
class HeadlineTimeFormat {
public:
    explicit HeadlineTimeFormat(const CGlimberDocument* document = nullptr);
    std::string Text(int64_t time) const; // empty for a negative time

private:
    bool BreakDown(int64_t time, std::tm& fields) const;

    bool m_gmt;
    std::string m_ofToday, m_ofOtherDays;
    std::tm m_today{};
};

inline std::string FormatHeadlineTime(int64_t time, const CGlimberDocument* document = nullptr) {
    return HeadlineTimeFormat(document).Text(time);
}
