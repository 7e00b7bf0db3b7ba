// Tells the answer to a question from a word that is typed for another window, perhaps without looking: the letters of both press buttons.
#pragma once
#include "platform/core/include/Clock.h"

class AnswerKeys {
public:
    static constexpr uint64_t kReading = 1000;  // ms; nobody reads a question and answers it in less
    static constexpr uint64_t kGlance = 500;    // at the answer to his own Enter, for which he waits
    static constexpr uint64_t kUsualWord = 500; // between two letters, or the last one and Enter
    static constexpr int kAlone = 350;          // behind a letter; then no word follows

    explicit AnswerKeys(uint64_t inWord = kUsualWord, uint64_t reading = kReading) : m_inWord(inWord), m_reading(reading) {}

    enum Verdict {
        kTyped,   // meant for another window, as is a letter that still waits
        kWaits,   // a letter that counts when no other key follows
        kAnswers, // any other key
    };

    void Shown() {
        if (!m_read) GotKeys();
    }
    void GotKeys() { m_read = TickCount64() + m_reading; } // perhaps from another window, which hid it
    Verdict Judge(char16_t letter) {                       // 0: another key
        const uint64_t now = TickCount64();
        const bool isInWord = now < m_lastLetter + m_inWord && letter != m_letter; // the same one again only insists
        if (letter) {
            m_lastLetter = now;
            m_letter = letter;
        }
        if (!m_read || now < m_read || isInWord) return kTyped;
        return letter ? kWaits : kAnswers;
    }
    bool IsUnread() const {
        const uint64_t now = TickCount64();
        return !m_read || now < m_read || now < m_lastLetter + m_inWord;
    }

private:
    const uint64_t m_inWord, m_reading;
    uint64_t m_read = 0; // 0: nobody has seen the question yet
    uint64_t m_lastLetter = 0;
    char16_t m_letter = 0;
};

// What asks a question in that way. `suite drive screen` tells whether an answer would count by now.
struct GuardedQuestion {
    virtual bool IsUnread() const = 0;

protected:
    ~GuardedQuestion() = default;
};
