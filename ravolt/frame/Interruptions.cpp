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
    if (std::ranges::find(m_texts, text) == m_texts.end()) m_texts.push_back(text);
}

void Interruptions::Housekeeping() {
    if (m_texts.empty() || IsProgramClosing() || !AreWelcome() || std::exchange(m_telling, true)) return;
    PostFunction([this, frame = m_frame.m_hWnd] { // outside the frame's timer, which doesn't tick again before it returns
        if (IsWindow(frame)) Tell();
        if (IsWindow(frame)) m_telling = false;
    });
}

void Interruptions::Tell() {
    constexpr size_t kMostInOneBox = 3;
    if (!AreWelcome()) return; // an alert's dialog has come first
    std::string text;
    for (size_t i = 0; i < std::min(m_texts.size(), kMostInOneBox); ++i) text += (i ? "\n\n" : "") + m_texts[i];
    if (m_texts.size() > kMostInOneBox) text += Format("\n\n... and %d more.", m_texts.size() - kMostInOneBox);
    m_texts.clear();
    ShowNotice(text);
}
