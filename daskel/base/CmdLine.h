// What the command line and daskel.ini ask of the program, and its log. Owned by the main window.
#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <mutex>
#include <string>
#include <string_view>

// Words of the command line; each also counts as given when the ini key of its name is on.
struct RunOptions {
    bool hide = false, noSystem = false, debug = false;
    bool noListen = false, noDelivery = false, alwaysDeliver = false, alwaysRetry = false, retryRealTime = false, l2f = false;
    bool snapshot = false, noFastList = false;
    bool multicast = false, useFileForInput = false, web = false, realTimeOnly = false, fastFeed = false, sportsOnly = false;
    bool proxy = false, noNewsServer = false;
    bool noFilter = false, noShort = false, noCid = false, pkScramble = false, optRegionals = false, veskRecord9 = false;
    bool noHeadlineInDb = false, noCheckDdeml = false;
    bool pulse = false, testPulse = false, testServerPulse = false;
    int midLdm = 0; // 1 relays requests to the data server, 2 listens on the second port
};

// The keys of daskel.ini, with their defaults.
struct Settings {
    std::string internetUserName, internetPassword;
    int internetConnection = 1; // 0: the serial receiver
    std::string internetServer = "*.localhost", internetServer2, internetServer3, internetServer4;
    int server = 0; // which of the four is tried first
    std::string newsAddress;
    int failoverType = 0, failoverTcpTimeout = 20, failoverTcpRetry = 3;
    std::string startPath, filePath, saveFilePath, url, inputFile;

    int heartbeatInterval = 60, socketTimeout = 3, socketSendBuffer = 16000, socketMaxBuffer = 262142, socketNoDelay = 1;
    int socketRequestCompress = 0, buildWarning = 77, buildRefuse = 0, defaultAuthorization = 2, terminalServer = 0;

    int recvBuf8Kx = 0, paceMaximum = 750, directedBroadcast = 0, dataFeed = 0, cbar = 0, cid = 1, dontReSend = 0;
    int speedFactor = 1, uploadFactor = 0, feedType = 0, futuresDrop = 0, regionals = 1, bracedList = 1;
    int keepSymbols = 0;

    int newsHeadlines = 1, newsLists = 0, headlines = 0, headlineKeep = 1, newsAlertKeep = 1;
    int headlineOutput = 1, newsStoryOutput = 1, gainerOutput = 1, newsAlertOutput = 1; // stored without any subscriber

    int timeZoneOffset = 0; // minutes
    std::string pingSymbol = "$PING", permission, stressPassword;
    int networkMode = 0;
    std::string accessAccount, accessWord;
    std::string port = "COM1", baud = "38400", feed = "FMCABLE", channel = "3";
};

class CCmdLine : public RunOptions, public Settings {
public:
    CCmdLine();
    explicit CCmdLine(std::string_view arguments); // reads them at once
    ~CCmdLine();

    void Read(std::string_view arguments); // what stands behind the program's path, then the ini file
    void ReadAccount();                    // other programs write it too
    // Takes the value and writes this one key.
    [[nodiscard]] bool Store(int Settings::*setting, int value);
    [[nodiscard]] bool Store(std::string Settings::*setting, const std::string& value);

    bool IsInternetInput() const { return internetConnection == 1 || useFileForInput; }
    bool IsInternetTcpInput() const { return IsInternetInput() && !multicast; }
    bool CanAskServer() const { return IsInternetTcpInput() && !useFileForInput; } // a file answers no questions
    bool IsInternetMulticastInput() const { return IsInternetInput() && multicast; }
    bool HasServiceEntitlement() const;
    bool IsNewsServerOn() const;
    int DataSourceMode() const { return useFileForInput ? 0 : internetConnection; }
    int PulseOption() const { return testServerPulse ? 3 : testPulse ? 2 : int(pulse); }
    bool NeedsRetry(int refusedBefore, int refusedAfter, bool traded) const;
    bool UseDelivery(size_t count) const { return alwaysDeliver || (!noDelivery && count > 1); }
    static bool AcceptsSnapshot(std::string_view symbol);
    static std::string RewriteAction(std::string_view text);
    static std::string GetWeekday();
    const std::string& GetPingSymbol() const { return pingSymbol; }
    void SetPingSymbol(std::string symbol) { pingSymbol = std::move(symbol); }

    // All end with a separator.
    std::string StartFolder() const; // the user table and the logs
    std::string DataFolder() const;  // database and symbol list
    std::string FileFolder() const;  // tables and downloads

    // The log may be written from any thread. Passwords in a line are masked.
    void SetLogging(bool on); // the last lines that came while it was off are then written too
    bool IsLogging() const;
    void WriteLog(std::string_view text) { LogMessage(text, 2); }
    void LogMessage(std::string_view text, int level); // level 1 is written also while logging is off

    std::function<void(std::string_view)> onProblem; // shows and logs it; without one it is only logged

    // Kept here for the other objects.
    bool shuttingDown = false;
    bool linked = false, newsLinked = false; // to a data server and a news server, though perhaps not yet connected
    bool otherProfileCame = false, newsProfileCame = false, tickProfileCame = false;
    int64_t profileRequestTime = 0;

private:
    struct OnlyDefaults {};
    explicit CCmdLine(OnlyDefaults) {}
    friend const CCmdLine& Options();

    std::string IniFile() const;
    bool ReadKey(const char* key, std::string& value) const;
    void AppendToLogFile(std::string_view lines);

    mutable std::mutex m_logLock;
    bool m_logging = false;
    std::deque<std::string> m_unwritten;
};

// These bear a program without its option set.
const CCmdLine& Options();
void WriteLog(std::string_view text);
void WriteToLogFile(std::string_view text); // also while logging is off
void ReportProblem(std::string_view text);  // in the status area and the log
std::string MaskPasswords(std::string_view text);
