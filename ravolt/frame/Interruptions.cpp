#include "ravolt/frame/Interruptions.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/ListBox.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/alerts/AlarmCommands.h"
#include "ravolt/frame/ExpressionBar.h"
#include "ravolt/frame/MainFrame.h"

#include <algorithm>
#include <functional>
#include <ranges>
#include <utility>

static bool IsListOpen() {
    for (CWnd* window = CWnd::GetFocus(); window; window = window->GetParent())
        if (const auto* box = dynamic_cast<CComboBox*>(window)) return box->GetDroppedState();
    return false;
}

// Under busy fingers a dialog would take their keys as its own, and be closed unseen by Enter.
bool Interruptions::AreWelcome() const {
    constexpr uint64_t kPauseWhileTyping = 10000; // he may only have looked up
    ExpressionBar& bar = *m_frame.m_expression;   // it has the keys long after a symbol's Enter
    const CWnd* focus = CWnd::GetFocus();
    const bool isTyping = focus && bar.Bar().IsChild(focus) ? bar.IsTyping() : dynamic_cast<const CEdit*>(focus) != nullptr;
    const uint64_t pause = isTyping ? kPauseWhileTyping : kSettledPause;
    if (IsMenuOpen() || IsListOpen() || IsEnteringAlarm() || CWnd::GetCapture() || TickCount64() - LastPress() < pause) return false;
    const CWnd* active = CWnd::GetActiveWindow();
    const bool isOwn = active && active->GetOwner() == &m_frame; // the alert list or a floating bar
    return m_frame.IsAppActive() && m_frame.IsWindowEnabled() && (active == &m_frame || isOwn);
}

void Interruptions::TellLater(const std::string& text, Refused refused) {
    const size_t end = std::min(text.find('\n'), text.size());
    const Message message{text.substr(0, end), text.substr(end), refused};
    if (std::ranges::find(m_messages, message) != m_messages.end()) return;
    const auto last = std::ranges::find(m_messages.rbegin(), m_messages.rend(), message.firstLine, &Message::firstLine);
    m_messages.insert(last == m_messages.rend() ? m_messages.end() : last.base(), message);
}

void Interruptions::ForgetRefusals() { std::erase_if(m_messages, std::mem_fn(&Message::IsSymbolRefusal)); }

bool Interruptions::TellRefusal() {
    const auto refusal = std::ranges::find_if(m_messages, &Message::IsSymbolRefusal);
    const std::string kept = std::exchange(m_keptRefusal, ""),
                      text = refusal == m_messages.end() ? kept : refusal->firstLine + refusal->detail;
    if (text.empty()) return false;
    ForgetRefusals();
    ShowNotice(text);
    return true;
}

void Interruptions::Housekeeping() {
    if (m_messages.empty() || IsProgramClosing() || !AreWelcome() || std::exchange(m_telling, true)) return;
    PostFunction([this, frame = m_frame.m_hWnd] { // outside the frame's timer, which doesn't tick again before it returns
        if (!IsWindow(frame)) return;
        const bool isAtBar = m_frame.m_expression->Bar().IsChild(CWnd::GetFocus());
        const TypedEntry next = Tell();
        if (!IsWindow(frame)) return;
        m_telling = false;
        if (next.isRead && isAtBar) m_frame.m_expression->ReturnFormula();
        if (next.text.empty()) return;
        if (isAtBar)
            m_frame.m_expression->TakeEntry(next); // a lone "D" is a stock there, in place of the refused one
        else
            TypeOn(next); // such as a quote sheet's free line
    });
}

TypedEntry Interruptions::Tell() {
    constexpr ptrdiff_t kLinesOfABox = 20; // a holder of many options is told of each, in several boxes
    if (!AreWelcome()) return {};          // an alert's dialog has come first
    std::string text;
    size_t told = 0;
    for (; told < m_messages.size() && std::ranges::count(text, '\n') < kLinesOfABox; ++told) {
        const auto& [firstLine, detail, refused] = m_messages[told];
        if (told == 0 || m_messages[told - 1].firstLine != firstLine) text += (told ? "\n\n" : "") + firstLine;
        text += detail;
    }
    const auto shown = m_messages | std::views::take(told);
    const bool areRefusals = std::ranges::none_of(shown, [](const Message& message) { return message.refused == Refused::kNothing; });
    const bool isSymbol = std::ranges::any_of(shown, &Message::IsSymbolRefusal);
    if (areRefusals && m_frame.m_expression->IsTyping()) return {}; // nobody needs them behind the next symbol's Enter
    m_messages.erase(m_messages.begin(), m_messages.begin() + ptrdiff_t(told));
    if (!areRefusals) {
        ShowNotice(text);
        return {};
    }
    TypedEntry next = ShowUnknownEntry(text);
    next.isRead &= isSymbol;
    return next;
}
