// When a symbol's market is open: steps from session to session and finds the one at a time. Copies step on their own.
#pragma once
#include "ECommon/ETime.h"

#include <set>
#include <string>
#include <string_view>
#include <vector>

// Whose trading hours are wanted.
struct HoursQuery {
    const char* symbol = "";
    uint16_t sessionId = 0; // number of the hours' text
    uint8_t kindMask = 1;   // kinds of sessions, a bit each
    ETime start;            // where to stand at first; 0: nowhere yet
};

struct Session {
    int32_t start = 0;  // minutes from midnight; negative: on the day before
    int32_t length = 0; // minutes
    uint8_t kind = 0;   // 1 regular, 2 extended; 255 in an answer: none
};
struct SessionDOW {
    int32_t days = 0; // 64 Sunday, 32 Monday ... 1 Saturday
    std::vector<Session> sessions;
};
struct SessionDef {
    uint8_t kind = 0; // 0 from its date on, 2 for its date only, 1 its date takes the last one of kind 2 before it
    ETime date;
    std::vector<SessionDOW> groups;
};

class SessionInfo {
public:
    static constexpr char kDefaultSessions[] = "18010101{62[9:30,16:00,1]}\n19961128H\n19961225H\n";
    // Behind a holiday's date in place of "H": the next day keeps what opens on the holiday's evening.
    static constexpr char kOwnSessionsHoliday[] = "HO";

    bool Init(const HoursQuery& query); // false only when its text holds no definition
    void createSessions(const std::string& text, uint8_t kindMask = 1);
    int Seek(ETime time, bool forward);
    bool IsOpen(ETime time); // goes to the session of that time
    void StepBack();
    void StepForward();
    ETime GetOpen() const; // of the current session
    ETime GetClose() const;
    uint16_t GetInfo() const;
    ETime GetTradingDay() const; // its midnight; the session may open on the day before
    ETime GetNextOpen() const;   // 0 when it is the last of its week
    bool AllLengthsDivisibleBy(int minutes) const;
    bool AllOpensOnGrid(int origin, int minutes) const; // that runs through the minute `origin` of the day
    Session GetRegularSession() const;
    void Clear();

private:
    struct Cached {
        ETime open, close;
        uint16_t kind = 0;
        ETime day;
    };
    void ReadDefinition(SessionDef& def, std::string_view line, const std::string& text);
    const SessionDef* FindSessionDef(ETime day) const;
    void BuildWeeklyCache(ETime time);
    int getIndexInWeeklyCache(ETime time, bool forward);
    template <class Test> bool AllSessions(Test test) const;
    const Cached* Current(const char* function) const;

    ETime m_week; // its Sunday, 0:00
    std::vector<Cached> m_cache;
    int m_current = 0;
    uint8_t m_kindMask = 1;
    std::vector<SessionDef> m_defs;
    std::set<ETime> m_holidays;
    std::set<ETime> m_closedEvenings; // holidays on which the next day's sessions don't open either
};
