// The DDE server: topics are the fields, items the symbols. It keeps the hot links of every name; an update stores each link's new value,
// and the next tick tells the clients. One object, made by the main window.
#pragma once
#include "daskel/delivery/DdeLink.h"
#include "daskel/subscriptions/Vesk.h"

#include <list>
#include <map>
#include <set>

class Delivery;

class CDDE : private ClientNames {
public:
    explicit CDDE(Delivery& home, std::string service = ""); // by default the program's name; also reads the users of DASKEL.CPN
    ~CDDE();

    bool HasLinks(std::string_view name) const { return m_links.contains(name); }
    // Builds the value of every link on `name` (the symbol, or a list or wildcard that holds it) and marks the name as changed.
    void PostDdeTopicUpdate(std::string_view name, const DdeSubject& subject);
    int PostPendingAdvises();
    bool ServeListTopics(); // one step of the LIST_ links; true when one of them went on, so that the next step is worth taking

    const CDdeDiag& Diag() const { return m_diag; }
    void ResetDiag();

private:
    bool HasName(std::string_view name) const override { return HasLinks(name); }

    using Links = std::map<std::string, std::list<CDdeActive>, std::less<>>;

    uint32_t Transact(const DdeTransaction& call);
    HDDEDATA ListDdeTopics(const DdeTransaction& call) const;
    HDDEDATA AnswerRequest(const DdeTransaction& call);
    HDDEDATA AnswerAdviseRequest(const DdeTransaction& call);
    uint32_t Execute(const DdeTransaction& call);
    bool StartAdvise(const DdeTransaction& call);
    bool StopAdvise(const DdeTransaction& call);
    bool AddLink(const std::string& symbol, const DdeTransaction& call);
    bool HasRoomForLink();
    void RemoveLinks(Links::iterator name, const std::function<bool(const CDdeActive&)>& which);
    void RemoveConversationLinks(HCONV conversation);
    CDdeActive* FindLink(std::string_view name, const DdeTransaction& call);
    bool ServeListLink(const std::string& name, CDdeActive& link);

    std::string LinkSymbol(const DdeTransaction& call) const;
    std::string_view TopicName(const DdeTransaction& call) const;
    HDDEDATA CreateDataHandle(std::optional<std::string> data, const DdeTransaction& call) const;

    Delivery& m_home;
    bool m_up = false;
    HSZ m_service = 0;
    std::map<HSZ, std::string_view> m_topics, m_systemItems;
    std::vector<UINT> m_formats;
    UINT m_binaryFormat = 0;

    Links m_links;
    std::set<std::string, std::less<>> m_changed, m_pendingLists;
    std::map<HCONV, std::string> m_permissions; // of every conversation: the text that it announced
    CDdeDiag m_diag;
    bool m_limitWarned = false;
};
