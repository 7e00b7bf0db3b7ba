#include "daskel/base/CmdLine.h"

#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/Secrets.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

constexpr char kSection[] = "DASKEL", kIniName[] = "daskel.ini", kLogName[] = "daskel.log", kPasswordKey[] = "InternetPassword";
constexpr char kParameterKey[] = "SOFTWARE\\Ostrevin\\Daskel\\Parameters";
constexpr size_t kLinesInMemory = 200;
constexpr int64_t kLongestLog = 1000000;

// clang-format off
constexpr struct { const char* word; bool RunOptions::*member; } kOptions[] = {
    {"HIDE", &RunOptions::hide},                   {"NOSYSTEM", &RunOptions::noSystem},
    {"DEBUG", &RunOptions::debug},                 {"NOLISTEN", &RunOptions::noListen},
    {"NODELIVERY", &RunOptions::noDelivery},       {"ALWAYSDELIVER", &RunOptions::alwaysDeliver},
    {"ALWAYSRETRY", &RunOptions::alwaysRetry},     {"RETRYRT", &RunOptions::retryRealTime},
    {"L2F", &RunOptions::l2f},                     {"SNAPSHOT", &RunOptions::snapshot},
    {"NOFASTLIST", &RunOptions::noFastList},       {"MULTICAST", &RunOptions::multicast},
    {"USEFILEFORINPUT", &RunOptions::useFileForInput}, {"WEB", &RunOptions::web},
    {"RTONLY", &RunOptions::realTimeOnly},         {"FASTFEED", &RunOptions::fastFeed},
    {"SPORTSONLY", &RunOptions::sportsOnly},       {"PROXY", &RunOptions::proxy},
    {"NONEWSSERVER", &RunOptions::noNewsServer},   {"NOFILTER", &RunOptions::noFilter},
    {"NOSHORT", &RunOptions::noShort},             {"NOCID", &RunOptions::noCid},
    {"PKSCRAMBLE", &RunOptions::pkScramble},       {"OPTREGIONALS", &RunOptions::optRegionals},
    {"VESKRECORD9", &RunOptions::veskRecord9},     {"NOHEADLINEINDB", &RunOptions::noHeadlineInDb},
    {"NOCHECKDDEML", &RunOptions::noCheckDdeml},   {"PULSE", &RunOptions::pulse},
    {"TESTPULSE", &RunOptions::testPulse},         {"TESTSERVERPULSE", &RunOptions::testServerPulse},
};

// A number outside its range leaves the default.
constexpr struct { const char* key; int Settings::*member; int least = INT32_MIN, most = INT32_MAX; } kNumbers[] = {
    {"InternetConnection", &Settings::internetConnection},   {"Server", &Settings::server, 0, 4},
    {"FailoverType", &Settings::failoverType},               {"FailoverTCPTimeout", &Settings::failoverTcpTimeout, 1},
    {"FailoverTCPRetry", &Settings::failoverTcpRetry, 1},    {"HeartbeatInterval", &Settings::heartbeatInterval, 5, 120},
    {"SocketTimeout", &Settings::socketTimeout, 0, 5},       {"SocketSendBuffer", &Settings::socketSendBuffer, 1},
    {"SocketMaxBuffer", &Settings::socketMaxBuffer, 1},      {"SocketNoDelay", &Settings::socketNoDelay},
    {"SocketRequestCompress", &Settings::socketRequestCompress}, {"BuildWarning", &Settings::buildWarning},
    {"BuildRefuse", &Settings::buildRefuse},                 {"DefaultAuthorization", &Settings::defaultAuthorization},
    {"TerminalServer", &Settings::terminalServer},           {"RecvBuf8KX", &Settings::recvBuf8Kx, 0},
    {"PaceMaximum", &Settings::paceMaximum, 1},              {"DirectedBroadcast", &Settings::directedBroadcast},
    {"DataFeed", &Settings::dataFeed},                       {"Cbar", &Settings::cbar},
    {"Cid", &Settings::cid},                                 {"DontReSend", &Settings::dontReSend},
    {"SpeedFactor", &Settings::speedFactor},                 {"UploadFactor", &Settings::uploadFactor},
    {"FeedType", &Settings::feedType},                       {"FuturesDrop", &Settings::futuresDrop},
    {"Regionals", &Settings::regionals},                     {"BracedList", &Settings::bracedList},
    {"KeepSymbols", &Settings::keepSymbols},                 {"NewsHeadlines", &Settings::newsHeadlines},
    {"NewsLists", &Settings::newsLists},                     {"Headlines", &Settings::headlines},
    {"HeadlineKeep", &Settings::headlineKeep},               {"NewsAlertKeep", &Settings::newsAlertKeep},
    {"DaskelHeadlineOutput", &Settings::headlineOutput},     {"DaskelNewsStoryOutput", &Settings::newsStoryOutput},
    {"DaskelGainerOutput", &Settings::gainerOutput},         {"DaskelNewsAlertOutput", &Settings::newsAlertOutput},
    {"TimeZoneOffset", &Settings::timeZoneOffset},           {"NetworkMode", &Settings::networkMode},
};

constexpr struct { const char* key; std::string Settings::*member; } kTexts[] = {
    {"InternetUserName", &Settings::internetUserName},
    {"InternetServer", &Settings::internetServer},     {"InternetServer2", &Settings::internetServer2},
    {"InternetServer3", &Settings::internetServer3},   {"InternetServer4", &Settings::internetServer4},
    {"NewsAddress", &Settings::newsAddress},           {"startpath", &Settings::startPath},
    {"FilePath", &Settings::filePath},                 {"SaveFilePath", &Settings::saveFilePath},
    {"Url", &Settings::url},                           {"InputFile", &Settings::inputFile},
    {"PingSymbol", &Settings::pingSymbol},             {"permission", &Settings::permission},
    {"StressPassword", &Settings::stressPassword},     {"AccessAccount", &Settings::accessAccount},
    {"AccessWord", &Settings::accessWord},             {"port", &Settings::port},
    {"baud", &Settings::baud},                         {"feed", &Settings::feed},
    {"channel", &Settings::channel},
};
// clang-format on

// Longer words take their places first, so that TESTPULSE is not also PULSE.
void ReadWords(std::string line, RunOptions& options) {
    std::vector rows(std::begin(kOptions), std::end(kOptions));
    std::ranges::stable_sort(rows, std::greater(), [](const auto& row) { return std::strlen(row.word); });
    for (const auto& row : rows) {
        const size_t length = std::strlen(row.word);
        for (size_t at = line.find(row.word); at != std::string::npos; at = line.find(row.word)) {
            options.*row.member = true;
            line.replace(at, length, length, ' ');
        }
    }
    constexpr std::string_view kRelayWord = "MIDLDM=";
    if (const size_t at = line.find(kRelayWord); at != std::string::npos) options.midLdm = ParseInt(line.substr(at + kRelayWord.size()));
}

void ReadParameter(const char* name, std::string& value) {
    CRegKey parameters;
    DWORD number = 0;
    if (!parameters.Open(kRegMachine, kParameterKey) || parameters.GetText(name, value)) return;
    if (parameters.GetDword(name, number)) value = std::to_string(int32_t(number));
}

CCmdLine* s_options = nullptr; // of the program, or of the test that runs

std::string AsFolder(const std::string& path) { return path.ends_with('/') || path.ends_with('\\') ? path : path + '/'; }

} // namespace

CCmdLine::CCmdLine() { s_options = this; }

CCmdLine::CCmdLine(std::string_view arguments) : CCmdLine() {
    Read(arguments);
    if (debug) SetLogging(true);
}

CCmdLine::~CCmdLine() {
    if (s_options == this) s_options = nullptr;
}

void CCmdLine::Read(std::string_view arguments) {
    ReadWords(Upper(arguments), *this);
    std::string value;
    for (const auto& row : kOptions)
        if (ReadKey(row.word, value) && Contains("1TY", ToUpper(value[0]))) this->*row.member = true;
    if (!midLdm && ReadKey("MIDLDM", value)) midLdm = ParseInt(value);

    for (const auto& row : kNumbers) {
        if (!ReadKey(row.key, value) || !IsNumber(value)) continue;
        if (const int number = ParseInt(value); number >= row.least && number <= row.most) this->*row.member = number;
    }
    if (socketTimeout == 1) socketTimeout = Settings().socketTimeout; // one late heartbeat would cost a client its connection
    for (const auto& row : kTexts)
        if (ReadKey(row.key, value)) this->*row.member = value;
    if (!url.empty()) url = AsFolder(url); // clients put file names behind it
    ReadAccount();
}

void CCmdLine::ReadAccount() {
    ReadKey("InternetUserName", internetUserName);
    internetPassword = GetPrivateProfileSecret(kSection, kPasswordKey, "", IniFile());
    if (internetPassword.empty()) ReadParameter(kPasswordKey, internetPassword);
}

std::string CCmdLine::IniFile() const { return noSystem ? ProgramFolder() + kIniName : kIniName; }

bool CCmdLine::ReadKey(const char* key, std::string& value) const {
    value = GetPrivateProfileString(kSection, key, "", 0, IniFile());
    if (value.empty()) ReadParameter(key, value);
    return !value.empty();
}

bool CCmdLine::Store(int Settings::*setting, int value) {
    this->*setting = value;
    const auto row = std::ranges::find_if(kNumbers, [&](const auto& each) { return each.member == setting; });
    return row != std::end(kNumbers) && WritePrivateProfileString(kSection, row->key, std::to_string(value), IniFile());
}

bool CCmdLine::Store(std::string Settings::*setting, const std::string& value) {
    this->*setting = value;
    if (setting == &Settings::internetPassword) return WritePrivateProfileSecret(kSection, kPasswordKey, value, IniFile());
    const auto row = std::ranges::find_if(kTexts, [&](const auto& each) { return each.member == setting; });
    return row != std::end(kTexts) && WritePrivateProfileString(kSection, row->key, value, IniFile());
}

bool CCmdLine::HasServiceEntitlement() const { return !linked || multicast || tickProfileCame; }

bool CCmdLine::IsNewsServerOn() const { return !noNewsServer && newsLinked; }

bool CCmdLine::NeedsRetry(int refusedBefore, int refusedAfter, bool traded) const {
    if (alwaysRetry) return true;
    if (dontReSend && !traded) return false;
    if (refusedBefore == refusedAfter || l2f) return false;
    const bool broadcast = !IsInternetInput() || multicast;
    return !broadcast || midLdm == 1 || retryRealTime;
}

bool CCmdLine::AcceptsSnapshot(std::string_view symbol) { return IsOrdinarySymbol(symbol); }

std::string CCmdLine::RewriteAction(std::string_view text) {
    if (text.ends_with(',')) text.remove_suffix(1);
    return Format("%s,450,%d", text, Now());
}

std::string CCmdLine::GetWeekday() {
    std::tm today;
    return LocalTime(Now(), today) ? FormatTime("%A", today) : "None";
}

std::string CCmdLine::StartFolder() const { return AsFolder(startPath.empty() ? ProgramFolder() : startPath); }

std::string CCmdLine::DataFolder() const {
    if (!saveFilePath.empty()) return AsFolder(saveFilePath);
    return filePath.empty() ? StartFolder() : AsFolder(filePath);
}

std::string CCmdLine::FileFolder() const { return (filePath.empty() ? StartFolder() : AsFolder(filePath)) + "PelText\\"; }

void CCmdLine::SetLogging(bool on) {
    const std::lock_guard lock(m_logLock);
    m_logging = on;
    if (!on) return;
    std::string lines;
    for (const std::string& line : std::exchange(m_unwritten, {})) lines += line;
    AppendToLogFile(lines);
}

bool CCmdLine::IsLogging() const {
    const std::lock_guard lock(m_logLock);
    return m_logging;
}

void CCmdLine::LogMessage(std::string_view text, int level) {
    std::tm now{};
    LocalTime(Now(), now);
    std::string line = FormatTime("%x %X-> ", now) + MaskPasswords(text) + "\r\n";
    const std::lock_guard lock(m_logLock);
    if (m_logging || level == 1) return AppendToLogFile(line);
    if (m_unwritten.size() == kLinesInMemory) m_unwritten.pop_front();
    m_unwritten.push_back(std::move(line));
}

void CCmdLine::AppendToLogFile(std::string_view lines) {
    CFile file;
    if (!file.Open(StartFolder() + kLogName, CFile::modeCreate | CFile::modeNoTruncate | CFile::modeWrite | CFile::shareDenyNone)) return;
    if (file.GetLength() > kLongestLog && !file.SetLength(0)) return;
    file.Seek(0, CFile::end);
    (void)file.Write(lines); // there is nowhere to tell of a log that fails
}

const CCmdLine& Options() {
    if (s_options) return *s_options;
    static const CCmdLine defaults{CCmdLine::OnlyDefaults()};
    return defaults;
}

void WriteLog(std::string_view text) {
    if (s_options) s_options->WriteLog(text);
}

void WriteToLogFile(std::string_view text) {
    if (s_options) s_options->LogMessage(text, 1);
}

void ReportProblem(std::string_view text) {
    if (s_options && s_options->onProblem)
        s_options->onProblem(text);
    else
        WriteLog(text);
}

std::string MaskPasswords(std::string_view text) {
    constexpr std::string_view kSetCommand = "VESKCOMMAND_SET(", kPasswordField = ",77,", kMask = "***";
    std::string masked(text);
    if (const size_t at = Upper(masked).find(kSetCommand); at != std::string::npos) {
        // A password may hold a bracket itself.
        const size_t first = at + kSetCommand.size(), last = masked.rfind(')');
        masked.replace(first, last != std::string::npos && last >= first ? last - first : std::string::npos, kMask);
    }
    for (size_t at = masked.find(kPasswordField, masked.find("101,")); at != std::string::npos; at = masked.find(kPasswordField, at)) {
        at += kPasswordField.size();
        // A value of 77 before the field looks like the field itself; the password is then one place further on.
        if (masked.compare(at - 1, kPasswordField.size(), kPasswordField) == 0) at += kPasswordField.size() - 1;
        masked.replace(at, masked.find(',', at) - at, kMask);
    }
    return masked;
}
