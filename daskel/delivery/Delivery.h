// What the DDE server and the socket server share, and the way to the clients of both: the database tells it every change, and it passes
// that on under each name by which somebody wants it. One object, made by the main window.
#pragma once
#include "daskel/delivery/ClientHost.h"
#include "daskel/records/RecordStore.h"

class CDDE;
class CDkAuths;
class CDkSocks;
class CHeadline;
class CND;
class CNAlert;
class CVesk;
struct MessageRecord;

class Delivery final : public RecordAudience {
public:
    Delivery(CND& database, CVesk& subscriptionManager, CDkAuths& userTable, ClientHost& clientHost);
    ~Delivery() override;

    CND& db;
    CVesk& subscriptions;
    CDkAuths& users;
    ClientHost& host;
    CDDE* links = nullptr; // each server enters itself for as long as it lives
    CDkSocks* sockets = nullptr;

    // Notices and lines of text. Nothing of them is stored.
    // To the clients of the symbol, and of the filtered chains when the symbol is a wildcard.
    void DeliverMessageRecord(std::string_view symbol, const MessageRecord& message) const;
    // A line of one of the text lists, such as ALL_SPORT or ALL_FILE; `recordKind` names the list.
    void DeliverTextRecord(std::string_view text, std::string_view symbol, int recordKind) const;
    void ForwardTypedRecord(std::string_view symbol, Bytes fieldArea) const;

private:
    uint32_t Interest(const DerivedNames& names, InterestMode mode) const override;
    uint32_t CloseInterest() const override;
    bool TakesChainMember(std::string_view symbol, std::string_view wildcard, const ChainValues& values) const override;
    void Updated(const CDBBase& record, const CDBBase& update, uint32_t wanted, UpdateMode mode) override;
    void PassOn(std::initializer_list<std::string_view> names, Bytes block, const RecordRights& rights) override;
    void Stored(std::string_view symbol) override { host.OnRecordChanged(symbol); }
    void Removed(std::string_view symbol) override { host.OnRecordChanged(symbol); }

    void DeliverQuote(const CQuoteRecord& record, const CQuoteRecord& update, uint32_t wanted, UpdateMode mode) const;
    void DeliverUnder(const DerivedNames& names, const CQuoteRecord& record, uint32_t wanted, UpdateMode mode, OutputForms& forms) const;
    void DeliverHeadline(const CHeadline& headline, uint32_t wanted, UpdateMode mode) const;
    void DeliverNewsAlert(const CNAlert& alert, uint32_t wanted, UpdateMode mode) const;
    void PostToLinks(std::string_view name, const CDBBase& record) const;
    void SendMessageBlock(std::string_view group, const MessageRecord& message, std::initializer_list<std::string_view> names) const;
};
