// The records of the depth feed: a layout for each kind of message, from which rows are made.
#pragma once
#include "quillmod/depth/DepthRow.h"

#include <cstdint>
#include <span>
#include <vector>

struct DepthMessage {
    int kind = 0;
    bool isUpdate = false; // else it brings the whole book
    std::vector<CSuperMontageData> rows;
    uint32_t sources = 0; // a bit for each DepthSource::Kind to which it belongs
};

// False for other kinds and for messages that are too short.
bool ReadDepthMessage(int kind, std::span<const uint8_t> data, DepthMessage& message);
