// What the library keeps between runs: the marks of headlines, and the last query number. Several programs may share both.
#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <unordered_map>

namespace mardrel {

using MarksById = std::unordered_map<int32_t, uint8_t>;

struct MarkChange {
    int32_t id;
    uint8_t mark;
    bool on;
};

std::string MarksPath();
MarksById LoadMarks(); // of a damaged file what can be read
// Applies the changes to what the file holds now, so that those of another program stay. Marks of days before `firstDay` go.
[[nodiscard]] bool SaveMarks(std::span<const MarkChange> changes, int firstDay);

int32_t NewQueryNumber(int32_t last); // above `last` and above all that any program has been given

} // namespace mardrel
