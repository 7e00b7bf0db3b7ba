// Answers the line protocol (see protocol.md) on one connection, and web browsers that ask for a page there.
#pragma once
#include "market/rules/DepthBook.h"
#include "market/server/Peer.h"

#include <map>

class LineSession {
public:
    LineSession(Peer& peer, Market& market) : m_peer(peer), m_market(market) {}
    void Run(); // until the connection is over

private:
    using Arguments = std::span<const std::string_view>;
    struct Verb {
        std::string_view name;
        size_t arguments; // at least
        int (LineSession::*answer)(Arguments);
        size_t firstNumber = 0, numbers = 0; // which of them are whole numbers, or left out
    };
    static const Verb kVerbs[];

    // A request that goes on until it is stopped.
    struct Lasting {
        std::unique_ptr<DepthBook> book; // or news
        std::string symbol;              // as it was asked for
        HeadlineFilter filter;
        int64_t done = 0; // sent up to this second
    };

    void Answer(std::string_view line);
    void SendLasting(int64_t now);
    void SendChanges(const std::string& id, const char* kind, const std::vector<DepthChange>& changes);
    void SendHeadline(const Headline& headline);

    int Info(Arguments arguments); // all answer the status
    int Ticks(Arguments arguments);
    int Bars(Arguments arguments);
    int Days(Arguments arguments);
    int Book(Arguments arguments);
    int Chain(Arguments arguments);
    int Convert(Arguments arguments);
    int Ping(Arguments arguments);
    int News(Arguments arguments);
    int Story(Arguments arguments);
    int Symbols(Arguments arguments);

    template <class... Field> void Row(const Field&... fields);
    void End(int status);
    void Flush(size_t above = 0); // sends what is written when it is longer than that

    Peer& m_peer;
    Market& m_market;
    std::string m_out;
    std::string m_id;      // of the request being answered
    uint64_t m_key = 0;    // where its answer was cut
    bool m_goesOn = false; // it has become a lasting one
    std::map<std::string, Lasting> m_lasting;
};
