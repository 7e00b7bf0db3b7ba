#include "ravolt/studies/panes/DlgDownloadingOptionChain.h"

#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "client/include/SnapshotSet.h"
#include "client/include/SymbolSet.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Profile.h"

#include <algorithm>
#include <cmath>
#include <map>

// The list

// Of "JAN" or "JAN09". Negative for a month that is past, and for a code that names none.
static int MonthsToExpiration(const std::string& code, const std::tm& today) {
    constexpr size_t kNameLength = 3;
    constexpr int kYear2000 = 100, kFarthestYear = 1000;
    const int month = MonthOfUpperName(Upper(code.substr(0, kNameLength)));
    if (!month) return -1;
    const int ahead = month - 1 - today.tm_mon;
    if (code.size() == kNameLength) return (ahead + kMonthsPerYear) % kMonthsPerYear;
    return ahead + (kYear2000 + std::clamp(ParseInt(code.substr(kNameLength)), 0, kFarthestYear) - today.tm_year) * kMonthsPerYear;
}

std::string OptionListText(const std::vector<TitledOption>& options, double lastPrice, const OptionListLimits& limits,
                           const std::tm& today) {
    enum Word { kExpiration = 1, kStrike, kKind };
    constexpr char kLineEnd[] = "\r\r\n"; // as these files have always had it
    constexpr double kFinest = 1e6;       // distances above and below the price must come out equal
    std::string text;
    int counts[2] = {};
    for (int side = 0; const char* kind : {"Put", "Call"}) {
        std::map<double, std::string> linesByDistance;
        for (const auto& [symbol, title] : options) {
            const std::vector<std::string> words = Split(title, ' ', false);
            if (words.size() <= kKind || CompareNoCase(words[kKind], kind) != 0) continue;
            const int months = MonthsToExpiration(words[kExpiration], today);
            const double distance = std::round(std::abs(ParseDouble(words[kStrike]) - lastPrice) * kFinest);
            if (months < 0 || months >= limits.months || !std::isfinite(distance)) continue;
            linesByDistance[distance] += Format("%s,%s  %s", symbol, title, kLineEnd);
            ++counts[side];
        }
        text += Format("#%sS%s", Upper(kind), kLineEnd);
        for (int rank = 0; const auto& [distance, lines] : linesByDistance)
            if (++rank <= limits.distances) text += lines;
        ++side;
    }
    E_LOG("%d,%d, Puts,Calls\r\n", counts[0], counts[1]);
    return text;
}

std::string OptionListPath(const std::string& symbol) { return PathJoin(GetOptionsFolder(), SafeFileName(symbol) + ".sym"); }

// The dialog

static const DlgRow kRows[] = {dlg::Label(0, "Please wait...").Size(400), dlg::Buttons(), dlg::Push(IDCANCEL, "Cancel")};
constexpr UINT kTimer = 1;

void CDlgDownloadingOptionChain::Release::operator()(SnapshotSet* set) const { pArkwellClient->DeleteSnapshotSet(set); }
void CDlgDownloadingOptionChain::Release::operator()(SymbolSet* set) const { pArkwellClient->DeleteSymbolSet(set); }

CDlgDownloadingOptionChain::CDlgDownloadingOptionChain(std::string symbol, OptionListLimits limits, std::function<void()> written)
    : CDialog(677, "Downloading Option Chain", kRows), m_symbol(std::move(symbol)), m_limits(limits), m_written(std::move(written)) {
    m_hidden = true;
}

void CDlgDownloadingOptionChain::Start() {
    constexpr UINT kLookEveryMs = 25;
    if (const int error = CreateFolder(GetOptionsFolder()); error != kFileOk && error != kFileExists)
        return Frame().TellLater(Format("Unable to create Options directory %s: Error %d", GetOptionsFolder(), error));
    m_underlying.reset(pArkwellClient->CreateSnapshotSet(SymbolPart(m_symbol).c_str()));
    if (!m_underlying || !Create(AfxGetMainWnd())) return; // a dialog that is open would take it along
    m_underlying->Init();
    m_waitingSince = TickCount64();
    SetTimer(kTimer, kLookEveryMs, [this] { Advance(); });
}

BOOL CDlgDownloadingOptionChain::OnInitDialog() {
    CDialog::OnInitDialog();
    SetWindowText("Downloading Options for " + SymbolPart(m_symbol));
    return FALSE; // the focus stays where it is
}

void CDlgDownloadingOptionChain::OnDestroy() {
    m_options.reset();
    m_chain.reset();
    m_underlying.reset();
    CDialog::OnDestroy();
}

static std::string TitleOf(const SnapshotSet* quote) {
    char title[260] = "";
    if (!quote) return title;
    quote->EnterRead();
    quote->GetTitle(title, sizeof title);
    quote->LeaveRead();
    return title;
}

static bool HasTitle(const SnapshotSet* quote) {
    const std::string title = TitleOf(quote);
    return !quote || (!title.empty() && title.find("(Looking") == std::string::npos);
}

// The underlying's quote comes first, then the chain, then the title of each option.
void CDlgDownloadingOptionChain::Advance() {
    constexpr uint64_t kShownAfterMs = 1000, kPatienceMs = 30'000;
    const std::optional<double> price = LastPrice();
    const bool awaitsTrade = !price && !m_underlying->IsRequestPending(); // until then no option is near the money
    if (awaitsTrade || !Frame().IsReady()) {                              // a chain that was asked for in an outage comes empty
        m_options.reset();
        m_chain.reset();
        m_waitingSince = TickCount64();
        if (IsWindowVisible()) ShowWindow(SW_HIDE);
        return;
    }
    if (price && !m_chain && !AskForChain()) {
        DestroyWindow();
        return;
    }
    if (m_chain && !m_options && !m_chain->IsRequestPending()) AskForTitles();

    const uint64_t waited = TickCount64() - m_waitingSince;
    const auto hasTitle = [](const Option& option) { return HasTitle(option.quote.get()); };
    if (price && m_options && (waited > kPatienceMs || std::ranges::all_of(*m_options, hasTitle)))
        WriteList(*price);
    else if (waited > kShownAfterMs && !IsWindowVisible())
        ShowWindow(SW_SHOWNA);
}

bool CDlgDownloadingOptionChain::AskForChain() {
    const std::string request = Format("StockOptions,%s,,,,,,,%d,", SymbolPart(m_symbol), Globals().m_nOptionRequestCounter);
    m_chain.reset(pArkwellClient->CreateSymbolSet(request.c_str()));
    if (m_chain) m_chain->Init();
    return m_chain != nullptr;
}

void CDlgDownloadingOptionChain::AskForTitles() {
    m_waitingSince = TickCount64();
    m_options.emplace();
    m_chain->EnterRead();
    for (uint32_t i = 0; i < m_chain->GetNSymbols(); ++i)
        if (const char* symbol = m_chain->GetString(int32_t(i), 0); symbol && *symbol && *symbol != ';') // those lines tell of volatilities
            m_options->push_back({symbol, nullptr});
    m_chain->LeaveRead();
    for (auto& [symbol, quote] : *m_options) {
        quote.reset(pArkwellClient->CreateSnapshotSet(symbol.c_str()));
        if (quote) quote->Init();
    }
}

std::optional<double> CDlgDownloadingOptionChain::LastPrice() const {
    double price;
    m_underlying->EnterRead();
    const bool known = m_underlying->GetDouble(Snap::Last, &price);
    m_underlying->LeaveRead();
    return known ? std::optional(price) : std::nullopt;
}

void CDlgDownloadingOptionChain::WriteList(double lastPrice) {
    std::vector<TitledOption> options;
    for (const auto& [symbol, quote] : *m_options) options.push_back({symbol, TitleOf(quote.get())});
    std::tm today = {};
    LocalTime(Now(), today);
    const std::string path = OptionListPath(m_symbol);
    const bool written = WriteWholeFile(path, OptionListText(options, lastPrice, m_limits, today));
    DestroyWindow();
    if (written)
        m_written();
    else
        TellUnsaved("The list of options", path);
}
