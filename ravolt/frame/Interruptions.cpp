#include "ravolt/frame/Interruptions.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/ListBox.h"
#include "platform/ui/include/Notice.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/alerts/AlarmCommands.h"
#include "ravolt/alerts/AlarmList.h"
#include "ravolt/frame/AlarmDelivery.h"
#include "ravolt/frame/ExpressionBar.h"
#include "ravolt/frame/MainFrame.h"

#include <algorithm>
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
    if (IsMenuOpen() || IsListOpen() || CWnd::GetCapture() || TickCount64() - LastPress() < pause) return false;
    const CWnd* active = CWnd::GetActiveWindow();
    return m_frame.IsAppActive() && m_frame.IsWindowEnabled() && active && (active == &m_frame || active == m_frame.m_alarms->List());
}

void Interruptions::TellLater(const std::string& text) {
    const size_t end = std::min(text.find('\n'), text.size());
    const std::string firstLine = text.substr(0, end), detail = text.substr(end);
    auto message = std::ranges::find(m_messages, firstLine, &Message::firstLine);
    if (message == m_messages.end()) message = m_messages.insert(message, {firstLine, {}});
    if (std::ranges::find(message->details, detail) == message->details.end()) message->details.push_back(detail);
}

void Interruptions::Housekeeping() {
    if (m_messages.empty() || IsProgramClosing() || !AreWelcome() || std::exchange(m_telling, true)) return;
    PostFunction([this, frame = m_frame.m_hWnd] { // outside the frame's timer, which doesn't tick again before it returns
        if (IsWindow(frame)) Tell();
        if (IsWindow(frame)) m_telling = false;
    });
}

void Interruptions::Tell() {
    constexpr size_t kMostInOneBox = 3, kMostDetails = 20;
    if (!AreWelcome()) return; // an alert's dialog has come first
    std::string text;
    std::vector<Message> rest; // a holder of many options is told of each, in several boxes
    for (size_t i = 0; i < std::min(m_messages.size(), kMostInOneBox); ++i) {
        auto& [firstLine, details] = m_messages[i];
        const auto end = details.begin() + std::ptrdiff_t(std::min(details.size(), kMostDetails));
        text += (i ? "\n\n" : "") + firstLine;
        for (const std::string& detail : std::ranges::subrange(details.begin(), end)) text += detail;
        if (end != details.end()) rest.push_back({firstLine, {end, details.end()}});
    }
    if (m_messages.size() > kMostInOneBox) text += Format("\n\n... and %d more.", m_messages.size() - kMostInOneBox);
    m_messages = std::move(rest);
    ShowNotice(text);
}
