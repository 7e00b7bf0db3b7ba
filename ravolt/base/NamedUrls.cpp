#include "ravolt/base/NamedUrls.h"

#include "ECommon/StreamData.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <map>
#include <tuple>

// The sites behind the built-in addresses. These names are reserved and lead nowhere: the installation's list names real ones.
#define WEB "http://web.zentrik.example"
#define SITE "http://www.zentrik.example"
#define QUOTES "http://fastquote.zentrik.example"
#define NEWS "http://news.zentrik.example"

// clang-format off
static const std::map<std::string, std::string> kDefaults = {
    {"DEFAULT_DEMO_EXPR", "NYSE:XYZ"},
    {"NYR_SIMPLE_DATA", "data.zentrik.example"},
    {"EMAIL_LINK_TO_SYMBOL_S", WEB "/vistrel/stocks/quotes.asp?symbols=%s"},
    {"MESSAGE_BOARD_MESSAGES_S", "http://boards.zentrik.example/mboard/boards.cgi?&board=%s"},
    {"SYSTEM_STATUS_CONTENT", WEB "/vistrel/about/cserv/network_update.asp"},
    {"SYSTEM_STATUS_CHECK", WEB "/editorcontent/vistrel/documents/about/Ravolt_Network_Update.htm"},
    {"RAVOLT_SUBSCRIBE", WEB "/vistrel/subs/default.asp"},
    {"HEADLINES", NEWS "/ravolt/headlines.jsp?symbols=%s"},
    {"SEC_S", QUOTES "/fq/ravolt/sec_headlines?symbols=%s&title=sec"},
    {"PRESS_S", QUOTES "/fq/ravolt/press_headlines?symbols=%s&title=press"},
    {"COMPANY_PROFILE_S", QUOTES "/fq/ravolt/mguide_qfacts?symbols=%s"},
    {"PREMIUM_PROFILE_S", WEB "/marketguide/cprof?symbols=%s"},
    {"FIRST_CALL_S", WEB "/bin/firstcall-form?symbols=%s"},
    {"ZACKS_S", WEB "/bin/zacks-form?symbols=%s"},
    {"INSIDER_TRADING_S", WEB "/bin/vickers-form?symbols=%s"},
    {"QUOTE_S", WEB "/vistrel/stocks/quotes.asp?page=Stocks&option=Quotes&symbols=%s"},
    {"FAQ", SITE "/ravolt/help/faq.html"},
    {"SYMBOLS", SITE "/ravolt/help/symbols.html"},
    {"GETTING_HELP", SITE "/ravolt/help/getting_help.html"},
    {"PRODUCT_INDEX", SITE "/index.html"},
    {"WHATS_NEW", SITE "/ravolt/help/whatsnew.html"},
    {"DOWNLOAD_INDEX", SITE "/download/index.html"},
    {"ACCOUNT_HELP", WEB "/reg/acct/start.html"},
    {"SUPPORT_REQUEST", WEB "/ravolt/support/support-req.html"},
    {"ENHANCEMENT_REQUEST", WEB "/ravolt/support/enhancement-req.html"},
    {"BUG_REPORT", WEB "/ravolt/support/bug-report.html"},
    {"DATA_PROBLEM", WEB "/ravolt/support/data-problem.html"},
    {"NETWORK_UPDATE_CONTENT", SITE "/status"},
    {"IDENTIFY_MMID_S", "http://symbols.zentrik.example/asp/symbol.asp?searchwith=starting&searchby=symbol&issues=market&searchfor=%s"},
    {"ADCYCLESECS", "40"},
    {"AD_URL1", WEB "/home/about/cserv/network_update.asp?waytogo=ravolt"},
    {"STREAMINGHEADLINE_S", NEWS "/ravolt/headlines.jsp?symbols=%s"},
    {"FEATUREDOCWEB_S", WEB "/rvdownload/RavoltWebWip/"},
    {"BPARTNERS1", "SampleBroker,12345;"},
};
// clang-format on

static std::map<std::string, std::string>& Map() {
    static std::map<std::string, std::string> map = kDefaults;
    return map;
}

std::string NamedUrl(const std::string& name) {
    const auto at = Map().find(name);
    return at == Map().end() ? "" : at->second;
}

std::vector<std::string> NamedUrlValues() {
    std::vector<std::string> values;
    for (const auto& [name, value] : Map()) values.push_back(value);
    return values;
}

void ResetNamedUrls() { Map() = kDefaults; }

bool LoadNamedUrls(const std::string& path, bool report) {
    std::string text;
    if (!ReadWholeFile(path, text)) {
        if (report)
            AfxMessageBox(Format("Ravolt was unable to load the URL cache file %s. Please reinstall Ravolt.", path), MB_ICONEXCLAMATION,
                          "Ravolt Configuration Problem");
        return false;
    }
    for (std::string line : Split(text, '\n')) {
        for (char& c : line)
            if (c == '\t') c = ' ';
        line = Trim(line);
        const size_t equals = line.find('=');
        if (line.empty() || line[0] == '/' || line[0] == ';' || line[0] == '#' || equals == 0 || equals == std::string::npos) continue;
        std::string& value = Map()[Upper(Trim(line.substr(0, equals)))];
        if (!value.starts_with('!')) value = Trim(line.substr(equals + 1)); // a marked one is final
    }
    return true;
}

void LoadNamedUrls() {
    if (!LoadNamedUrls(PathJoin(ProgramFolder(), "RavoltNamedUrls.unf"), false))
        LoadNamedUrls(PathJoin(ProgramFolder(), "RavoltNamedUrls.inf"), true);
}

void StoreAdUrls() {
    constexpr int kAdKeys = 20;
    CAdURLs list("AdURLs.dat", "AdURLs.dut");
    for (int i = 1; i <= kAdKeys; ++i) list.Add(NamedUrl(Format("AD_URL%d", i)));
    std::ignore = list.Save(); // nothing is lost without it: each start makes it anew
}

CAdURLs::CAdURLs(const std::string& fileName, const std::string& overridingFileName)
    : m_file(PathJoin(ProgramFolder(), fileName)), m_overridingFile(PathJoin(ProgramFolder(), overridingFileName)) {}

void CAdURLs::Add(const std::string& url) {
    if (!url.empty()) m_urls.push_back(url);
}

bool CAdURLs::Save() const {
    StreamData stream;
    if (!stream.Open(m_file, true)) return false;
    stream.OpenBlock();
    stream.PutLong(int32_t(m_urls.size()));
    for (const auto& url : m_urls) stream.PutString(url);
    stream.CloseBlock();
    return stream.Commit();
}

void CAdURLs::Load() {
    StreamData stream;
    if (!stream.Open(m_overridingFile, false) && !stream.Open(m_file, false)) return;
    RemoveAll();
    stream.OpenBlock();
    for (int32_t count = stream.GetLong(); count-- > 0 && stream.BytesLeft();) Add(stream.GetString());
    stream.CloseBlock();
}
