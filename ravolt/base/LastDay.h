// The last day of the contract that a symbol named when its window was opened. Later the name means the next one of that name, so the
// window keeps the day, in its file too, and gives up the data when the contract is over.
#pragma once
#include <cstdint>
#include <string>

class ETime;
class SnapshotSet;

class LastDay {
public:
    explicit LastDay(int32_t stored = 0) : m_day(stored) {}
    static LastDay On(ETime date);
    int32_t Stored() const { return m_day; } // yyyymmdd; 0: it has none, or none is known yet

    void Read(const SnapshotSet& quote); // until the quote has told it
    void BeginQuote() { m_isRead = m_nameMeansNext = false; }
    bool IsOver() const;
    std::string Notice() const; // "Expired 12/18/2026"
    std::string Month() const;  // "DEC26", as the titles of options name it

private:
    int32_t m_day;
    bool m_isRead = false, m_nameMeansNext = false; // by the present quote
};

// Who clicks a row or a window means its contract, also in the windows that follow and for an alert; who types that symbol means the next
// one.
void NoteLinkedContract(const std::string& symbol, int32_t lastDay); // "" after typing
int32_t LastDayOfLinked(const std::string& symbol);                  // 0 unless that row has told one
bool MeansExpired(const std::string& symbol);                        // he has clicked the one that is over
