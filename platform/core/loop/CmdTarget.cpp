#include "platform/core/include/CmdTarget.h"

#include <unordered_map>
#include <vector>

// Handlers are shared, as one may end its target while it runs.
struct CCmdTarget::Bindings {
    template <class F> struct Range {
        UINT first, last;
        int code;
        std::shared_ptr<F> handler;
    };
    template <class F> static std::shared_ptr<F> Find(const std::vector<Range<F>>& ranges, UINT id, int code) {
        for (auto it = ranges.rbegin(); it != ranges.rend(); ++it)
            if (id >= it->first && id <= it->last && it->code == code) return it->handler;
        return nullptr;
    }

    std::vector<Range<std::function<BOOL(UINT)>>> commands;
    std::vector<Range<std::function<void(CCmdUI&)>>> updates;
    std::unordered_map<UINT, std::shared_ptr<std::function<LRESULT(WPARAM, LPARAM)>>> messages;
};

CCmdTarget::CCmdTarget() = default;
CCmdTarget::~CCmdTarget() = default;

void CCmdTarget::BindCommand(UINT first, UINT last, int code, std::function<BOOL(UINT)> handler) {
    if (!m_bindings) m_bindings = std::make_unique<Bindings>();
    m_bindings->commands.push_back({first, last, code, std::make_shared<std::function<BOOL(UINT)>>(std::move(handler))});
}

void CCmdTarget::BindUpdate(UINT first, UINT last, std::function<void(CCmdUI&)> handler) {
    if (!m_bindings) m_bindings = std::make_unique<Bindings>();
    m_bindings->updates.push_back({first, last, CN_UPDATE_COMMAND_UI, std::make_shared<std::function<void(CCmdUI&)>>(std::move(handler))});
}

void CCmdTarget::BindMessage(UINT message, std::function<LRESULT(WPARAM, LPARAM)> handler) {
    if (!m_bindings) m_bindings = std::make_unique<Bindings>();
    m_bindings->messages[message] = std::make_shared<std::function<LRESULT(WPARAM, LPARAM)>>(std::move(handler));
}

BOOL CCmdTarget::OnCmdMsg(UINT id, int code, void* extra, CCmdInfo* info) {
    if (!m_bindings) return FALSE;
    if (code == CN_UPDATE_COMMAND_UI) {
        const auto handler = Bindings::Find(m_bindings->updates, id, code);
        if (!handler) return FALSE;
        if (info) {
            info->target = this;
            return TRUE;
        }
        auto& ui = *static_cast<CCmdUI*>(extra);
        ui.m_continue = false;
        (*handler)(ui);
        return !ui.m_continue;
    }
    const auto handler = Bindings::Find(m_bindings->commands, id, code);
    if (!handler) return FALSE;
    if (!info) return (*handler)(id);
    info->target = this;
    return TRUE;
}

bool CCmdTarget::DispatchMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result) {
    if (!m_bindings) return false;
    const auto it = m_bindings->messages.find(message);
    if (it == m_bindings->messages.end()) return false;
    const auto handler = it->second;
    result = (*handler)(wParam, lParam);
    return true;
}
