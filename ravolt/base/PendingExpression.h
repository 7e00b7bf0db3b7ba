// An expression for which the client library gave no record set. Its owner, a window or a study, keeps and saves the text, shows the
// notice, and is called to ask again until the service has said that it doesn't know the symbol, however long the service is away.
#pragma once
#include "platform/core/include/Geometry.h"
#include "platform/core/include/Types.h"

#include <functional>
#include <string>

class CDC;
class CQView;

class PendingExpression {
public:
    explicit PendingExpression(std::function<void()> askAgain) : m_askAgain(std::move(askAgain)) {}
    ~PendingExpression() { StopTimer(); }
    PendingExpression(const PendingExpression&) = delete;
    PendingExpression& operator=(const PendingExpression&) = delete;

    // To be called right after CreateTRecordSet has answered null. False: asking again is of no use; the text stays until Forget.
    bool Refused(const std::string& expression);
    void Refuse(const std::string& expression, const std::string& reason); // without a question: asking is of no use
    void Forget();                                                         // the set has come, or the owner goes back to what it had
    std::string TakeOvertaken(); // the one that the service was still looking up when the refused one came; empty without any

    const std::string& Text() const { return m_text; } // empty when nothing is pending
    bool IsWaiting() const { return m_timer != 0; }
    std::string Notice() const; // "Looking up XYZ ..." or the reason of a refusal; empty when nothing is pending

private:
    void StopTimer();

    const std::function<void()> m_askAgain;
    std::string m_text, m_refusal, m_overtaken;
    uint64_t m_sinceTick = 0;
    UINT m_timer = 0;
};

// `window` has refused what was typed, which gives way in the expression bar to what the window on top has. Rows there have no expression,
// and `window` shows its own for them.
void TakeBackRefused(const CQView& window, const std::string& reason, const std::function<void()>& showOwn);
// Whether it names there what it has just asked for. One that keeps its symbol for a new interval leaves that of the others in the bar.
bool NamesItsSymbol(const CQView& window, const std::string& before, const std::string& symbol);

// Why CreateTRecordSet has just refused `expression` for good. `name` is what its window calls it.
std::string RefusalText(const std::string& expression, const std::string& name);

// A quiet card with one line of text, as windows show it when they wait or have nothing to show. It lies in the upper part of `area`.
void DrawNotice(CDC& dc, const CRect& area, const std::string& text);
