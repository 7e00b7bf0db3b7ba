// Behind a CWebView: its page, the text that takes a failed page's place, and the rules and commands that hold for every maker.
#pragma once
#include "platform/ui/web/WebPage.h"
#include "platform/ui/window/ControlPeer.h"

class QLabel;

class WebPeer : public ControlPeer, private WebSite {
public:
    WebPeer(CWnd& wnd, WebOptions options, WebListener* listener);
    ~WebPeer() override;
    QWidget* MakeWidget(const CREATESTRUCT& create, QWidget* around) override;
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override;
    void ColorsChanged() override {}
    std::string Text() const override { return m_failure.empty() ? m_title : m_failure; }

    WebPage& Page() const { return *m_page; }
    void Navigate(const std::string& address);
    void WalkHistory(int steps);
    void SetHtml(const std::string& html);
    void Exec(WebCommand command, const std::string& name);
    void Find(const CFindReplaceDialog& dialog);

    const std::string& Location() const { return m_location; }
    const std::string& Title() const { return m_title; }
    const std::string& Failure() const { return m_failure; }
    WebState State() const { return m_state; }

private:
    const WebOptions& Options() const override { return m_options; }
    bool MayNavigate(const QUrl& address, bool clicked) override;
    bool TakeClick() override;
    void Loaded(const QUrl& address) override;
    void Failed(const QUrl& address, const std::string& why) override;
    void Abandoned() override;
    void Hovered(const QUrl& link) override;
    void Titled(const QString& title) override;
    void HistoryChanged(bool back, bool forward) override;

    WebListener* LiveListener() const { return Of(m_handle) == this && !destroying ? m_listener : nullptr; }
    bool MayShow(const QUrl& address) const;
    [[nodiscard]] bool WaitsForDialog(std::function<void()> load);
    void EndLoad(const QUrl& address, const std::string& failure);
    void ShowMenu(LPARAM screen);
    void Run(WebCommand command, const std::string& name);
    void Print();
    void Preview();
    void SaveAs(const std::string& name);
    void OpenFind();
    void OnFind(LPARAM dialog);

    WebOptions m_options;
    WebListener* m_listener;
    std::unique_ptr<WebPage> m_page;
    QLabel* m_notice = nullptr;

    WebState m_state = WebState::Empty;
    std::string m_location, m_title, m_failure, m_sought;
    bool m_back = false, m_forward = false;
    unsigned m_loads = 0;
    bool m_inCommand = false;
    std::function<void()> m_nextLoad; // asked for meanwhile
    std::optional<DWORD> m_clickTime;
    HWND m_findDialog = 0;
};
