// The users who may connect from other computers, with their passwords and services. One table, made by the application.
#pragma once
#include <map>
#include <string>
#include <string_view>

class CDkSocks;

struct CDkAuth {
    std::string password;
    std::string connectedPeer;                // the client name of the user's connection; empty while there is none
    std::string serviceFlags1, serviceFlags2; // ten groups of eight "0" or "1", for the services 1 to 80 and 81 to 160
    std::string serviceList;                  // numbers, each followed by "|"
    int level = 2;
    bool stressUser = false; // made from a marker line, and never saved
};

class CDkAuths {
public:
    using Users = std::map<std::string, CDkAuth, std::less<>>;
    enum Refusal { NoName = 0, AlreadyConnected = -1, WrongPassword = -2, UnknownUser = -3 };

    int CheckUser(std::string_view user, std::string_view password) const; // the rights level, or a refusal
    const CDkAuth* FindUser(std::string_view user) const;
    const Users& All() const { return m_users; }
    int Count() const { return int(m_users.size()); }

    void SetUserConnected(std::string_view user, std::string_view clientName);
    std::string GetUserConnected(std::string_view user) const;
    void SetServer(CDkSocks* server) { m_server = server; }
    void DisconnectUser(std::string_view user);

    // Adds or changes a user; false for texts that the file could not hold. With `disconnect` a changed user has to log on again.
    [[nodiscard]] bool UpdateUser(std::string_view user, const CDkAuth& values, bool disconnect);
    bool AddUserLine(std::string_view line);
    void RemoveUser(std::string_view user);

    // DASKEL.CPN in the program folder. It is written only after a change, and never over a file that could not be read.
    void LoadComputerNames();
    [[nodiscard]] bool SaveComputerNames();

private:
    void AddStressUsers(std::string_view line);

    CDkSocks* m_server = nullptr; // while there is one
    Users m_users;
    std::string m_keptLines; // of the file, which gave no user of their own
    bool m_changed = false;
    bool m_fileUnread = false;
};
