// The command words that the program answers itself: its state, the services of account and users, the months of a chain.
#pragma once
#include "formats/records/FieldIds.h"

#include <string_view>
#include <vector>

class CDkSockSv;

// What a command asks for or tells.
constexpr auto kActionField = fields::Id(7);
enum CommandAction { kCloseNotice = 7, kMorningCloseNotice = 8, kAskAction = 9, kProgramConnected = 16, kProgramLeft = 17 };

// A flat block; empty when the command has no answer. The text is the word, or a text transaction.
std::vector<uint8_t> RunCommand(std::string_view text, const CDkSockSv& client);
bool IsUserProfileCommand(std::string_view word); // the forms that name a user and a password
