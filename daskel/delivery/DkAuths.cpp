#include "daskel/delivery/DkAuths.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Exchanges.h"
#include "daskel/base/SavedFiles.h"
#include "daskel/base/Texts.h"
#include "daskel/delivery/DkSocks.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Text.h"

namespace {

constexpr char kUsersFile[] = "DASKEL.CPN";
constexpr std::string_view kHeader = "KVR_COMPUTERNAMES_HEADER", kStressMark = "BURDENloadMARK";
constexpr size_t kLongestLine = 2000, kLongestName = 200, kMostFields = 19, kMostLines = 10000;
constexpr int64_t kTooLargeFile = 100000;
constexpr int kMostStressUsers = 1000, kStressLevel = 3;

enum Field : size_t { Name = 0, Password = 1, Flags1 = 5, Flags2 = 6, Level = 7, Services = 8 };

// The numbers of the services whose flag is set, each followed by a bar.
std::string FlaggedServices(const CDkAuth& user) {
    std::string list;
    int first = 1;
    for (const std::string* flags : {&user.serviceFlags1, &user.serviceFlags2}) {
        int number = first;
        for (char flag : *flags) {
            if (flag == '1') list += Format("%d|", number);
            if (flag == '0' || flag == '1') ++number;
        }
        first += kServicesPerText;
    }
    return list;
}

std::string UserLine(std::string_view name, const CDkAuth& user) {
    std::string line = Format("%s,%s,0,0,,%s,%s,%d", name, user.password, user.serviceFlags1, user.serviceFlags2, user.level);
    if (user.serviceList.empty()) return line;
    line += ',';
    const std::string flagged = '|' + FlaggedServices(user);
    for (const std::string& number : Split(user.serviceList, '|', false))
        if (!Contains(flagged, '|' + number + '|')) line += number + '|';
    return line;
}

bool FitsInALine(std::string_view name, const CDkAuth& user) {
    const auto isPlain = [](std::string_view text) { return text.find_first_of(",\t\r\n") == std::string_view::npos; };
    return !name.empty() && name.size() <= kLongestName && isPlain(name) && isPlain(user.password) && isPlain(user.serviceList)
           && UserLine(name, user).size() <= kLongestLine;
}

bool HasSameRights(const CDkAuth& a, const CDkAuth& b) {
    return a.password == b.password && a.level == b.level && a.serviceFlags1 == b.serviceFlags1 && a.serviceFlags2 == b.serviceFlags2
           && a.serviceList == b.serviceList;
}

// The new file takes the rights of the one that it replaces, so the passwords are never open to others.
bool WritePrivately(const std::string& path, std::string_view text) {
    return (FileExists(path) || WriteWholeFile(path, "")) && KeepPrivate(path) && WriteWholeFile(path, text);
}

} // namespace

int CDkAuths::CheckUser(std::string_view user, std::string_view password) const {
    if (user.empty() && password.empty()) return NoName;
    const CDkAuth* entry = FindUser(user);
    if (!entry) return UnknownUser;
    if (!entry->connectedPeer.empty()) return AlreadyConnected; // also while that connection waits for the delete pass
    return entry->password == password ? std::max(entry->level, 0) : int(WrongPassword);
}

const CDkAuth* CDkAuths::FindUser(std::string_view user) const {
    const auto entry = m_users.find(user);
    return entry == m_users.end() ? nullptr : &entry->second;
}

void CDkAuths::SetUserConnected(std::string_view user, std::string_view clientName) {
    if (const auto entry = m_users.find(user); entry != m_users.end()) entry->second.connectedPeer = clientName;
}

std::string CDkAuths::GetUserConnected(std::string_view user) const {
    const CDkAuth* entry = FindUser(user);
    return entry ? entry->connectedPeer : "";
}

void CDkAuths::DisconnectUser(std::string_view user) {
    const std::string client = GetUserConnected(user);
    if (client.empty() || !m_server) return;
    WriteLog(Format("AUTH_SVR->Calling AddToDeleteArray with %s %s", user, client));
    m_server->MarkClientForDelete(client);
}

bool CDkAuths::UpdateUser(std::string_view user, const CDkAuth& values, bool disconnect) {
    if (!CheckServiceFlagsText(values.serviceFlags1) || !CheckServiceFlagsText(values.serviceFlags2)) {
        WriteLog(Format("SVR_AUTH->Invalid Services ->%s", user));
        return false;
    }
    if (!FitsInALine(user, values)) return false;
    const auto [entry, added] = m_users.try_emplace(std::string(user));
    if (!added && HasSameRights(entry->second, values)) return true;
    if (disconnect) DisconnectUser(user);
    const std::string peer = entry->second.connectedPeer;
    entry->second = values;
    entry->second.connectedPeer = peer;
    m_changed = true;
    return true;
}

bool CDkAuths::AddUserLine(std::string_view text) {
    std::string line(text);
    std::erase_if(line, [](char c) { return c == '\t' || c == '\r' || c == '\n'; });
    const std::vector<std::string> fields = Split(line, ',');
    if (line.size() > kLongestLine || fields.empty() || fields.size() > kMostFields) return false;
    if (fields[Name].empty() || fields[Name].size() > kLongestName) return false;

    const auto field = [&](Field which) { return which < fields.size() ? fields[which] : std::string(); };
    CDkAuth user{.password = field(Password), .serviceFlags1 = field(Flags1), .serviceFlags2 = field(Flags2)};
    user.level = field(Level).empty() ? Options().defaultAuthorization : ParseInt(field(Level));
    if (fields.size() > Services) user.serviceList = FlaggedServices(user) + fields[Services];
    const bool added = m_users.try_emplace(fields[Name], std::move(user)).second;
    m_changed |= added;
    return added;
}

void CDkAuths::RemoveUser(std::string_view user) { m_changed |= m_users.erase(std::string(user)) > 0; }

void CDkAuths::AddStressUsers(std::string_view line) {
    const std::string& password = Options().stressPassword;
    const int count = password.empty() ? 0 : std::min(ParseInt(line.substr(kStressMark.size())), kMostStressUsers);
    for (int i = 0; i < count; ++i)
        m_users.try_emplace(Format("STRESS%d", i), CDkAuth{.password = password, .level = kStressLevel, .stressUser = true});
}

void CDkAuths::LoadComputerNames() {
    const std::string path = Options().StartFolder() + kUsersFile;
    FileStatusInfo status;
    if (Options().networkMode) return;
    RemoveUnfinishedSaves(path);
    if (!FileStatus(path, status) || status.size == 0) return;

    std::string text;
    const bool read = status.size < kTooLargeFile && ReadWholeFile(path, text);
    const std::vector<std::string> lines = Split(text, '\n', false);
    m_fileUnread = !read || lines.empty() || !Contains(lines.front(), kHeader);
    if (m_fileUnread) return ReportProblem(Format("%s cannot be read. No user of another computer can log on.", kUsersFile));

    const bool changedBefore = m_changed;
    int badLines = 0;
    m_keptLines.clear();
    for (size_t i = 1; i < lines.size(); ++i) {
        const std::string& line = lines[i];
        if (Trim(line).empty()) continue;
        if (Contains(line, kStressMark))
            AddStressUsers(line);
        else if (i <= kMostLines && AddUserLine(line))
            continue;
        else
            ++badLines;
        m_keptLines += line + '\n';
    }
    m_changed = changedBefore;
    if (badLines) ReportProblem(Format("%s is damaged. Lines passed over: %d.", kUsersFile, badLines));
}

bool CDkAuths::SaveComputerNames() {
    if (!m_changed || Options().networkMode) return true;
    std::string text = std::string(kHeader) + '\n';
    for (const auto& [name, user] : m_users)
        if (!user.stressUser) text += UserLine(name, user) + "\r\n";
    text += m_keptLines;

    // A file that the next start would refuse to read is not written either.
    const bool saved = !m_fileUnread && std::ssize(text) < kTooLargeFile && WritePrivately(Options().StartFolder() + kUsersFile, text);
    if (saved)
        m_changed = false;
    else
        ReportProblem(Format("The users could not be saved; %s stays as it was.", kUsersFile));
    return saved;
}
