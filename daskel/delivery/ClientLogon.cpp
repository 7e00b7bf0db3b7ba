// The answer to a client's connection header: who gets in, and with which rights.
#include "daskel/base/CmdLine.h"
#include "daskel/base/Strings.h"
#include "daskel/base/Texts.h"
#include "daskel/delivery/Delivery.h"
#include "daskel/delivery/DkAuths.h"
#include "daskel/delivery/DkSocks.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

namespace {

enum TerminalServer { kOwnAddressesAreLocal = 1, kOnlySessionIsLocal = 2 };
constexpr int kLocalLevel = 3;
constexpr int kPulseService = 529, kPulseForAll = 2, kPulseForUsers = 3;
constexpr std::string_view kRefusedVersions[] = {"2.", "3.", "6."};

// Texts of a stranger go into the log, and the program's name into a command to the data server.
std::string Harmless(std::string text) {
    std::erase_if(text, [](char c) { return c == ',' || uint8_t(c) < ' ' || c == '\x7F'; });
    return text;
}

bool IsTooOld(std::string_view program, int build) {
    return build < Options().buildRefuse
           || std::ranges::any_of(kRefusedVersions, [&](std::string_view version) { return Contains(program, version); });
}

} // namespace

void CDkSockSv::AnswerHeader(ConnectionHeader header) {
    const std::string sender = m_peerAddress;
    if (!header.clientAddress.empty() && header.clientAddress != m_peerAddress)
        m_peerAddress += " (" + Harmless(header.clientAddress) + ')';
    m_user = Harmless(header.user);
    m_program = Harmless(header.program);
    if (!header.brief) {
        m_build = Contains(Upper(m_program), "DASKEL") ? header.build : 0;
        m_capability = header.capability;
    }

    const Verdict verdict = IsLocalPeer() ? LogOnLocal() : LogOnUser(header);
    header.status = verdict.status;
    header.program = FormatVersionText("Daskel:");
    header.time = uint32_t(ShiftTimeByMinutes(Now(), Options().timeZoneOffset));
    header.heartbeat = uint8_t(Options().heartbeatInterval);
    header.heartbeatFactor = uint8_t(Options().socketTimeout);
    header.password.clear();
    SendData(header.Write());

    if (verdict.admitted) return Admit();
    ++m_server.totals.refused;
    m_server.MarkClientForDelete(m_name);
    const std::string line = Format("SOCKET_SVR: DisAllowed connection of %s : %s : %d", m_user, m_name, verdict.checkResult);
    if (verdict.checkResult != CDkAuths::WrongPassword && verdict.checkResult != CDkAuths::UnknownUser) return WriteLog(line);
    WriteToLogFile(line); // also while the log is off
    m_server.logonPauses.AddWrongLogon(sender);
}

// The name begins with the address that the socket tells; what the client says of itself never counts. Other users of this computer
// need an account, as those of other computers do.
bool CDkSockSv::IsLocalPeer() const {
    if (!m_sameUser) return false;
    switch (Options().terminalServer) {
    case kOnlySessionIsLocal: return false; // a session has no address of its own here
    case kOwnAddressesAreLocal: return IsLocalAddress(m_name);
    default: return IsLoopbackText(m_name);
    }
}

CDkSockSv::Verdict CDkSockSv::LogOnLocal() {
    if (m_server.IsRefusedProgram(m_program)) return {kRefusedProgram};
    m_rights = ServiceRights::Local();
    m_level = kLocalLevel;
    m_coding = kPlain;
    return {kAccepted, true};
}

CDkSockSv::Verdict CDkSockSv::LogOnUser(ConnectionHeader& header) {
    CDkAuths& users = m_home.users;
    const int level = users.CheckUser(header.user, header.password);
    if (level <= 0) return {level == CDkAuths::AlreadyConnected ? kAlreadyConnected : kWrongUser, false, level};

    ConnectionStatus status = kAccepted;
    if (Contains(m_program, "Daskel")) {
        if (IsTooOld(m_program, m_build)) return {kOldBuild, false, level};
        if (m_build < Options().buildWarning) status = kOldBuild; // only a warning
        if (header.protocol.starts_with("*v") || m_build != 0) {
            if (Options().pkScramble && (m_build != 0 || ParseInt(header.protocol.substr(2)) > 0)) m_coding = kImploded;
            header.protocol = "*v02";
        }
    }
    m_user = header.user; // as the table has it
    m_level = level;
    m_rights = ServiceRights(*users.FindUser(m_user));
    users.SetUserConnected(m_user, m_name);
    return {status, true};
}

void CDkSockSv::Admit() {
    if (m_state == State::New) m_state = State::Accepted; // the answer may have found it gone
    m_lastRequestTime = Now();
    ++m_server.totals.accepted;
    ++m_server.interval.connections;
    WriteLog(Format("SOCKET_SVR: Allowed connection of %s %s", m_user, m_name));

    const CDkAuth* user = m_home.users.FindUser(m_user);
    const int pulse = Options().PulseOption();
    m_pulse = pulse == kPulseForAll || (user && (pulse == kPulseForUsers || ServiceRights(*user).HasService(kPulseService)));

    m_newsServer = Contains(Upper(m_program), "DEDIROR");
    if (m_newsServer && Options().IsNewsServerOn()) m_home.host.QueueNewsSymbols();

    m_programReported = Options().IsInternetTcpInput() && !m_program.empty();
    if (m_programReported) m_server.AddConnectedProgram(m_program);
}
