// Facts about the computer and the user's settings, as reports to the maker name them. All are quick to ask for.
#pragma once
#include "platform/core/include/Process.h"

#include <string>
#include <vector>

SystemDetails MachineInfo(); // SystemInfo without the processor's name, speed and model, and without the counts over all processes

struct ProcessorIdentity {
    std::string vendor;     // twelve letters; empty on a processor that doesn't tell
    uint32_t signature = 0; // family, model and stepping
    uint32_t brand = 0;     // brand, cache line and number of the core
};
ProcessorIdentity IdentifyProcessor();

uint16_t UserLanguageId();                     // 0x409 is American English, which also stands for languages without a number here
std::vector<std::string> EnvironmentEntries(); // "name=value"

// Gives back what the program has freed and would otherwise keep for its next needs. Takes milliseconds, so only after large things.
void ReturnFreeMemory();

// Removes what a CMutex leaves in the run folder. Only for a name that nobody will lock again, like one with the number of a process.
void ForgetMutex(const std::string& name);
