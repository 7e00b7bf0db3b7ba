// What the data server has told of itself and of the account. Kept by the link to it.
#pragma once
#include <array>
#include <cstdint>
#include <string>
#include <vector>

struct ServerFacts {
    std::vector<std::string> newsProfile, tickProfile, otherProfile; // service entries "NAME,NUMBER"
    std::array<std::string, 5> texts;                                // of its identity: the third and fourth are its service texts
    std::array<int32_t, 2> identityNumbers{};
    std::array<int32_t, 3> globalNumbers{};
    std::vector<std::string> lists;
    std::array<int32_t, 8> performance{};
};
