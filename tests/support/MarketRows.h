// What the running market itself answers to one request of its line protocol, to hold the suite against: the fields of each row.
#pragma once
#include "platform/core/include/Sockets.h"
#include "platform/core/include/Text.h"
#include "tests/support/MarketProcess.h"

inline std::vector<std::vector<std::string>> MarketRows(const MarketProcess& market, const std::string& request) {
    const std::vector<std::string> place = Split(market.LineServer(), ':');
    const std::string line = "1\t" + request + "\n";
    CStreamSocket socket;
    if (!socket.Connect(place[0], ParseInt(place[1])) || !socket.SendAll(line.data(), int(line.size()))) return {};
    std::string answer;
    char piece[65536];
    for (int got; answer.find("1\tEND\t") == answer.npos && (got = socket.Receive(piece, sizeof piece)) > 0;)
        answer.append(piece, size_t(got));
    std::vector<std::vector<std::string>> rows;
    for (const std::string& row : Split(answer.substr(0, answer.find("1\tEND\t")), '\n', false)) rows.push_back(Split(row.substr(2), '\t'));
    return rows;
}
