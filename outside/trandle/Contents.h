// What goes into a dump: the threads as a debugger should see them, and the ranges of memory that it needs for their stacks.
#pragma once
#include "outside/trandle/Target.h"

#include <csignal>

namespace trandle {

struct Failure {
    pid_t thread = 0;
    uint64_t signalInfo = 0, context = 0; // addresses in the target
};

struct Range {
    uint64_t begin = 0, end = 0;
    bool writable = false;
    bool stack = false; // only its addresses and small numbers are written
};

struct Contents {
    std::vector<Thread> threads; // the failing one first
    siginfo_t signal{};
    std::vector<Range> ranges; // by address, none overlaps another
};

Contents ChooseContents(const Target& target, const Failure& failure, bool allMemory);

// Stacks hold the environment, and what is left of every text that a function has handled, passwords among them. A debugger follows a
// stack by its addresses alone, so all else but small numbers becomes zero.
void BlankTexts(const Target& target, std::span<uint64_t> stack);

} // namespace trandle
