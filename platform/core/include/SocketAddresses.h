// The two ends of a connected socket that belongs to somebody else, by its descriptor; and who is at the other end.
#pragma once
#include <string>

bool OwnAddress(int file, std::string& address, int& port);
bool PeerAddress(int file, std::string& address, int& port);
bool IsPeerOfSameUser(int file); // false also for programs on other computers, and for one that has closed its end
bool IsSenderOfSameUser(const std::string& sender, int senderPort, const std::string& own, int ownPort); // of a packet by UDP
