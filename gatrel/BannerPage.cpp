#include "gatrel/BannerPage.h"

#include "platform/core/include/SuiteFolder.h"
#include "platform/ui/include/DlgRows.h"

static constexpr UINT kReloadMs = 301'000;
static constexpr int kWidth = 340;

static std::string HelpFolder() { return ProgramFolder() + "ravolt.chm/"; }

BannerPage::~BannerPage() { StopCountdown(); }

DlgRow BannerPage::Row(UINT id) {
    return WebPageRow(id, {.maker = WebMaker::Plain, .contextMenu = false, .folder = HelpFolder()}, this).Size(kWidth);
}

void BannerPage::Show(CWebView& view) {
    m_view = view.m_hWnd;
    Load();
}

void BannerPage::Load() {
    StopCountdown();
    auto* view = dynamic_cast<CWebView*>(CWnd::FromWindowHandle(m_view));
    if (!view) return;
    m_waitCursor.emplace();
    view->Navigate(HelpFolder() + "welcome.html");
}

void BannerPage::OnNavigateComplete(const std::string&) {
    m_waitCursor.reset();
    StartCountdown();
}

void BannerPage::RestartCountdown() {
    if (m_timer) StartCountdown();
}

void BannerPage::StartCountdown() {
    StopCountdown();
    m_timer = SetThreadTimer(kReloadMs, [this] { Load(); });
}

void BannerPage::StopCountdown() {
    if (m_timer) KillThreadTimer(std::exchange(m_timer, 0));
}
