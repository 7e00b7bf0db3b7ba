// What the session itself says to the Arkwell servers: logon, echoes, and the files that it fetches.
#include "ECommon/Globals.h"
#include "client/include/DNS.h"
#include "client/refdata/LogonHash.h"
#include "client/transport/EClientThread.h"
#include "client/transport/Messages.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr char kPartial[] = ".ETEMP"; // a file that is still coming
constexpr char kLogonLog[] = "C:\\ArkwellClient.log";
constexpr char kSharedAddress[] = "950375clfafg14045"; // the address at the first logon of any program
constexpr uint32_t kFastMs = 50, kSlowMs = 2000;
constexpr uint64_t kLargestFile = 256 << 20;
constexpr int kAbandoned = -4, kCannotOpen = -5, kCannotCreate = -6, kCannotWrite = -3, kComplete = -1;

struct LogonResultRow {
    int8_t result;
    const char* text;
};
constexpr LogonResultRow kLogonResults[] = {
    {-4, "Arkwell logon failed: Unsupported version of ArkwellClient.dll."},
    {-3, "Arkwell logon failed: Server closed."},
    {-2, "Arkwell logon failed: Too many connections for this account!"},
    {-1, "Arkwell logon failed: User account not found."},
    {0, "Arkwell logon failed: Incorrect password."},
    {1, "Arkwell logon successful."},
};

// Servers may replace data, never programs, and only in the program folder itself.
bool IsDataFileName(const std::string& name) {
    if (name.empty() || name.find_first_of("/\\:") != std::string::npos || name.find("..") != std::string::npos) return false;
    const std::string lower = Lower(name);
    for (const char* ending : {".exe", ".dll", ".so", ".ver", ".com", ".bat", ".sh"})
        if (lower.ends_with(ending)) return false;
    if (lower.find(".so.") != std::string::npos) return false; // a library with its version
    return lower.find('.') != std::string::npos;               // programs have no ending here
}

} // namespace

const char* EClientThread::GetLogonResultString() const {
    const auto row =
        std::find_if(std::begin(kLogonResults), std::end(kLogonResults), [&](const auto& r) { return r.result == m_logonResult; });
    return row == std::end(kLogonResults) ? "Logon result unknown" : row->text;
}

void EClientThread::SetLogonValues(const char* user, const char* password, bool derive) {
    CSingleLock lock(m_textLock);
    m_userName = user;
    m_password = password;
    m_logonValuesValid = true;
    if (!derive) return;
    m_useDerivedPassword = true;
    m_derivedPassword = ComputeLogonHash(user, password);
}

bool EClientThread::SendLogon_Arkwell(const char* user, const char* password) {
    m_askedRemoteLogon = false;
    if (m_forcedLogoff) return false;
    LogonRequest request;
    {
        CSingleLock lock(m_textLock);
        if (user) {
            m_userName = user;
            if (m_derivedPassword != password) { // callers may give back what they got
                m_password = password;
                m_derivedPassword = ComputeLogonHash(user, password);
            }
        }
        request.user = m_userName;
        request.password = m_useDerivedPassword ? m_derivedPassword : m_password;
    }
    if (!m_remoteConnected) return false;
    if (m_statusCode == kLoggingOn) return true;
    SetStatus(kLoggingOn);
    request.level = m_logonLevel;
    request.address = WriteLogonLog();
    return m_remoteClient->Send(request);
}

void EClientThread::ReceiveLogonResult(std::span<const uint8_t> packet) {
    LogonAnswer answer;
    if (!answer.Read(packet)) return;
    m_logonResult = answer.result;
    const bool accepted = answer.result == 1;
    m_logonValuesValid = accepted;
    m_remoteLoggedOn = accepted;
    SetStatus(accepted ? kLoggedOn : kLogonResult);
    OnLogOn_Arkwell(answer.result, answer.value);
    m_logonDoneEvent.Set();
}

bool EClientThread::SendEchoMsg_Arkwell() {
    if (!m_remoteLoggedOn) return false;
    EchoMsg echo;
    echo.clock = ClockMs();
    return E_ASSERT(m_remoteClient) && m_remoteClient->Send(echo);
}

void EClientThread::SendKeepAlive() {
    if (m_remoteLoggedOn) m_remoteClient->Send(BareMsg(ZTMSG_ECHO));
}

void EClientThread::ReceiveEcho(std::span<const uint8_t> packet) {
    EchoMsg echo;
    if (packet.size() != 6 || !echo.Read(packet) || echo.zero) return;
    const int32_t passed = int32_t(ClockMs() - echo.clock);
    if (passed < 0) return; // of another clock
    m_echoLast = uint32_t(passed);
    m_echoAverage = uint32_t(int32_t(m_echoAverage) + (passed - int32_t(m_echoAverage)) / 2);
    if (m_echoAverage < kFastMs) m_fastLink = true;
    if (m_echoLast >= kSlowMs && IsBetterServerAvailable()) SetStatus(kBetterServer);
}

bool EClientThread::IsBetterServerAvailable() {
    uint16_t best = ServerService::kUnknownPing, current = ServerService::kUnknownPing;
    for (const ServerService& server : GetServerList()) {
        best = std::min(best, server.ping);
        if (server.address == m_serverAddress) current = server.ping;
    }
    return best < current / 2;
}

// Files

void EClientThread::RequestFile(const std::string& name, const std::string& localPath, bool withSize) {
    FileRequest request;
    request.name = name;
    FileStatusInfo status;
    if (FileStatus(localPath, status)) {
        const auto toTime = [](uint64_t time) { return ETime(FILETIME{uint32_t(time), uint32_t(time >> 32)}); };
        request.times = {toTime(status.create100ns), toTime(status.write100ns)};
        // Told the length, the server may send only what has been added; that needs the copy to add it to.
        const bool copied = CopyFile(localPath, localPath + kPartial) == kFileOk;
        if (withSize && copied) request.length = uint32_t(status.size);
    }
    {
        CSingleLock lock(m_textLock);
        m_askedFiles.insert(Lower(name));
    }
    if (m_remoteClient) m_remoteClient->Send(request);
}

bool EClientThread::WasAskedFor(const std::string& name) {
    CSingleLock lock(m_textLock);
    return m_askedFiles.contains(Lower(name));
}

int EClientThread::ReceiveFileChunk(std::span<const uint8_t> body) {
    std::vector<uint8_t> packet(body.size() + 1, uint8_t(ZTMSG_RECVFILE));
    std::copy(body.begin(), body.end(), packet.begin() + 1);
    FileChunkMsg message;
    if (!message.Read(packet)) return kCannotOpen;
    if (!m_remoteLoggedOn || !IsDataFileName(message.name) || !WasAskedFor(message.name)) {
        E_LOG("Refused a pushed file \"%s\"", message.name);
        return message.chunk ? kCannotOpen : kCannotCreate;
    }
    const std::string target = GetProgramFolder() + message.name, partial = target + kPartial;
    if (message.chunk == FileChunkMsg::kAbandoned) return FileExists(partial) ? (DeleteFile(partial), kAbandoned) : kCannotOpen;
    if (message.chunk == FileChunkMsg::kLast) {
        if (!FileExists(partial)) return kCannotOpen;
        if (RenameFile(partial, target) != kFileOk) return kCannotWrite;
        if (message.data.size() >= 8) {
            uint32_t times[2];
            std::memcpy(times, message.data.data(), sizeof times);
            const auto toFile = [](ETime time) {
                FILETIME out;
                time.ToFileTime(out);
                return uint64_t(out.dwHighDateTime) << 32 | out.dwLowDateTime;
            };
            FileStatusInfo status;
            status.create100ns = toFile(times[0]);
            status.write100ns = toFile(times[1]);
            SetFileTimes(target, status);
        }
        return kComplete;
    }
    CFile file;
    if (!file.Open(partial, message.chunk ? UINT(CFile::modeWrite) : UINT(CFile::modeCreate | CFile::modeWrite)))
        return message.chunk ? kCannotOpen : kCannotCreate;
    const uint64_t size = uint64_t(file.Seek(0, CFile::end)) + message.data.size();
    if (size <= kLargestFile && file.Write(message.data.data(), uint32_t(message.data.size()))) return message.chunk;
    file.Close();
    DeleteFile(partial); // else the last chunk would put a file with a hole into its place
    return kCannotWrite;
}

// The address of this computer at its first logon goes with every later one. The log is kept only where somebody has made the file.
uint32_t EClientThread::WriteLogonLog() {
    const uint32_t current = GetLocalHostIp();
    static CSharedMemory slot(kSharedAddress, sizeof(uint32_t));
    uint32_t shared = current;
    if (slot.Data()) {
        if (slot.IsNew() && m_logonCount == 0) std::memcpy(slot.Data(), &current, sizeof current);
        std::memcpy(&shared, slot.Data(), sizeof shared);
    }
    ++m_logonCount;
    CFile log;
    if (!FileExists(kLogonLog) || !log.Open(kLogonLog, CFile::modeWrite)) return shared;
    std::string text;
    if (log.GetLength() == 0) text = "Action,Logon#,CreShMem,Date,Time,App,GetHostIP,InheritedIP,IPChanged,\r\n";
    std::tm now{};
    UtcTime(Now(), now);
    const std::string own = FormatIpAddress(current), inherited = slot.Data() ? FormatIpAddress(shared) : "none";
    text += Format("Logon, %02d, %d, ", m_logonCount, int(slot.IsNew())) + FormatTime("%Y.%m.%d, %H:%M:%S, ", now)
            + Format("\"%s\", %s, %s, %s, \r\n", ProgramPath(), own, inherited, own == inherited ? "" : "!!");
    log.Seek(0, CFile::end);
    if (!log.Write(text)) E_LOG("Could not write to %s\r\n", log.GetFilePath());
    return shared;
}
