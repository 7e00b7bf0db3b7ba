#include "client/session/HostLink.h"

#include "ECommon/Globals.h"
#include "platform/core/include/MsgWnd.h"

void HostLink::PostWork(int bit) {
    if (const HWND window = m_window) PostMessage(window, WM_OMBRISKCLIENT_WORK, WPARAM(bit));
}

void HostLink::SendWork(int bit, LPARAM value) {
    const HWND window = m_window;
    if (!window) return;
    if (MayWait())
        SendMessage(window, WM_OMBRISKCLIENT_WORK, WPARAM(bit), value);
    else
        PostMessage(window, WM_OMBRISKCLIENT_WORK, WPARAM(bit), value);
}

LRESULT HostLink::SendConnection(int code, LPARAM value) {
    if (const ArkwellClient::ConnectCallback callback = m_callback) {
        callback(code, value, nullptr, nullptr);
        return 0;
    }
    const HWND window = m_window;
    if (!window) return 0;
    if (MayWait()) return SendMessage(window, WM_OMBRISKCLIENT_CONNECTION, WPARAM(code), value);
    PostMessage(window, WM_OMBRISKCLIENT_CONNECTION, WPARAM(code), value);
    return 0;
}

bool HostLink::AskLogon(std::string& user, std::string& password) {
    const ArkwellClient::ConnectCallback callback = m_callback;
    if (!callback) return SendConnection(kAskArkwellLogon, 0), false;
    char names[2][64] = {};
    callback(kAskArkwellLogon, 0, names[0], names[1]);
    names[0][63] = names[1][63] = 0;
    user = names[0];
    password = names[1];
    return !user.empty();
}

void HostLink::PostConnection(int code, LPARAM value) {
    if (const ArkwellClient::ConnectCallback callback = m_callback)
        callback(code, value, nullptr, nullptr);
    else if (const HWND window = m_window)
        PostMessage(window, WM_OMBRISKCLIENT_CONNECTION, WPARAM(code), value);
}

void HostLink::PostStatus(const std::string& text) {
    const char* lasting;
    {
        CSingleLock lock(m_lock);
        std::string& place = m_status[m_nextStatus++ % m_status.size()];
        place = text;
        lasting = place.c_str();
    }
    PostConnection(kStatusText, LPARAM(lasting));
}

void HostLink::PostItem(UINT message, WPARAM wParam, LPARAM lParam) {
    const std::shared_ptr<MyMessageQueue> queue = Globals().m_pMessageQueue;
    const bool direct = message == WM_OMBRISKCLIENT_DIAGNOSTIC || message == WM_OMBRISKCLIENT_REFRESH; // the queue's reader drops these
    if (queue && !direct)
        queue->Post(message, wParam, lParam);
    else if (const HWND window = m_window)
        PostMessage(window, message, wParam, lParam);
}

void HostLink::PostText(UINT message, const std::string& text, uintptr_t value) {
    if (!m_window || (message != WM_OMBRISKCLIENT_REPORT && !Globals().m_bRavoltDiagnosticPanelAvailable)) return;
    PostItem(message, value, LPARAM(m_texts ? m_texts->AcquireText(text) : nullptr));
}

void HostLink::Queue(std::function<void()> work) {
    {
        CSingleLock lock(m_lock);
        m_queued.push_back(std::move(work));
    }
    PostWork(8);
}

// One by one: while one of them has a box open, the others are run by the calls that come meanwhile.
void HostLink::RunQueued() {
    CSingleLock lock(m_lock);
    for (size_t left = m_queued.size(); left > 0 && !m_queued.empty(); --left) {
        const std::function<void()> work = std::move(m_queued.front());
        m_queued.pop_front();
        lock.Unlock();
        work();
        lock.Lock();
    }
}

bool HostLink::HasQueued() {
    CSingleLock lock(m_lock);
    return !m_queued.empty();
}

bool HostLink::MayWait() const { return m_waiting == 0 && !Globals().m_bClientClosing; }
