// What the data server tells besides quotes: ends of lists, deliveries for one client, file notices, commands and their answers, notices
// and pings. It goes to whom it concerns. Part of the main window.
#pragma once
#include "daskel/db/ND.h"

class CMainWindow;

class ServerRecords final : public ServerNews {
public:
    explicit ServerRecords(CMainWindow& shell);
    ~ServerRecords() override;

private:
    using Fields = std::span<const uint8_t>;
    struct ProfileRow;

    void OnServerRecord(char letter, Fields fieldArea) override; // an unknown letter changes nothing
    void OnServerMessage(std::string_view name, const MessageRecord& message) override;
    void OnPing(const CPing& ping) override;

    void DeliverEndOfList(std::string_view list) const;
    void OnListState(Fields area) const;
    void OnDelivery(Fields area) const;
    void OnFileNotice(Fields area) const;
    void OnClientAction(Fields area) const;
    void OnCommand(Fields area) const;
    void OnProfile(const ProfileRow& row, bool ofAccount, Fields area) const;
    void OnText(std::string_view name, std::string_view target, const std::string& text) const;
    void OnFileMessage(const std::string& text) const;
    void OnDisconnect(const MessageRecord& message) const;
    void SubscribePingSymbol(const std::string& symbol) const; // in place of the one before

    static const ProfileRow s_profiles[3];
    CMainWindow& m_shell;
    int m_unansweredPings;
};
