#include "outside/trandle/Contents.h"

#include <elf.h>
#include <link.h>
#include <ucontext.h>

namespace trandle {
namespace {

constexpr uint64_t kMostStack = 256 * 1024;
constexpr uint64_t kRedZone = 128; // below the stack pointer, where a function that calls no other keeps its variables
constexpr size_t kMostModules = 2048;

// The part of a context that the system and the C library lay out alike.
struct Context {
    uint64_t flags, link;
    stack_t signalStack;
    gregset_t registers;
};
static_assert(offsetof(Context, registers) == offsetof(ucontext_t, uc_mcontext));

using Registers = user_regs_struct;
constexpr struct {
    int inContext;
    unsigned long long Registers::*member;
} kRegisters[] = {
    {REG_RAX, &Registers::rax}, {REG_RBX, &Registers::rbx},    {REG_RCX, &Registers::rcx}, {REG_RDX, &Registers::rdx},
    {REG_RSI, &Registers::rsi}, {REG_RDI, &Registers::rdi},    {REG_RBP, &Registers::rbp}, {REG_RSP, &Registers::rsp},
    {REG_R8, &Registers::r8},   {REG_R9, &Registers::r9},      {REG_R10, &Registers::r10}, {REG_R11, &Registers::r11},
    {REG_R12, &Registers::r12}, {REG_R13, &Registers::r13},    {REG_R14, &Registers::r14}, {REG_R15, &Registers::r15},
    {REG_RIP, &Registers::rip}, {REG_EFL, &Registers::eflags},
};

void TakeRegisters(Thread& thread, const Context& context) {
    for (const auto& row : kRegisters) thread.registers.*row.member = uint64_t(context.registers[row.inContext]);
}

// After an overflow the pointer lies in the guard below the stack.
std::optional<Range> StackOf(const Target& target, const Thread& thread) {
    constexpr uint64_t kFarthestOverflow = 8 << 20;
    const uint64_t pointer = thread.registers.rsp / sizeof(uint64_t) * sizeof(uint64_t);
    const Mapping* mapping = target.MappingFrom(pointer);
    if (mapping && !mapping->writable) mapping = target.MappingFrom(mapping->end);
    if (!mapping || !mapping->writable || mapping->begin > pointer + kFarthestOverflow) return std::nullopt;
    const uint64_t begin = std::max(std::max(pointer, kRedZone) - kRedZone, mapping->begin);
    return Range{begin, std::min(mapping->end, begin + kMostStack), true, true};
}

// A thread that crashed second waits on its signal stack. The system has put the context of its crash there, and a context describes
// the very stack on which it lies.
std::optional<Context> ContextOnSignalStack(const Target& target, const Thread& thread) {
    constexpr uint64_t kDeepestHandler = 32 * 1024, kLargestSignalStack = 1 << 20;
    const uint64_t pointer = thread.registers.rsp / sizeof(uint64_t) * sizeof(uint64_t);
    const std::optional<Range> stack = StackOf(target, thread);
    if (!stack || pointer < stack->begin) return std::nullopt;
    std::vector<std::byte> bytes(std::min(kDeepestHandler, stack->end - pointer));
    target.Read(pointer, bytes);
    for (size_t at = 0; at + sizeof(Context) <= bytes.size(); at += sizeof(uint64_t)) {
        Context context;
        std::memcpy(&context, &bytes[at], sizeof context);
        const uint64_t bottom = uint64_t(context.signalStack.ss_sp), size = context.signalStack.ss_size;
        const bool liesOnIt = size <= kLargestSignalStack && bottom <= pointer && pointer + at < bottom + size;
        const bool cameFromOutside = uint64_t(context.registers[REG_RSP]) - bottom >= size;
        const bool isKnownSize = size >= uint64_t(MINSIGSTKSZ) && bottom % kPage == 0;
        if (context.link == 0 && liesOnIt && cameFromOutside && isKnownSize) return context;
    }
    return std::nullopt;
}

std::vector<Thread> ThreadsAsTheyFailed(const Target& target, const Failure& failure) {
    std::vector<Thread> threads = target.Threads();
    for (Thread& thread : threads) {
        const bool failed = thread.id == failure.thread;
        if (const auto context = failed ? target.Read<Context>(failure.context) : ContextOnSignalStack(target, thread))
            TakeRegisters(thread, *context);
    }
    std::ranges::stable_partition(threads, [&](const Thread& thread) { return thread.id == failure.thread; });
    return threads;
}

// The first page of a module holds the number of its build, by which a debugger knows the right file.
void AddModuleHeads(const Target& target, std::vector<Range>& ranges) {
    constexpr uint32_t kElfMagic = 0x464C457F;
    for (const Mapping& mapping : target.Mappings()) {
        if (mapping.name == "[vdso]") ranges.push_back({mapping.begin, mapping.end});
        const bool mayBeModule = mapping.IsFile() && mapping.offset == 0 && mapping.readable && !mapping.writable;
        if (mayBeModule && target.Read<uint32_t>(mapping.begin) == kElfMagic) ranges.push_back({mapping.begin, mapping.begin + kPage});
    }
}

uint64_t AuxiliaryValue(const std::string& vector, uint64_t type) {
    for (size_t at = 0; at + sizeof(Elf64_auxv_t) <= vector.size(); at += sizeof(Elf64_auxv_t)) {
        Elf64_auxv_t entry;
        std::memcpy(&entry, &vector[at], sizeof entry);
        if (entry.a_type == type) return entry.a_un.a_val;
    }
    return 0;
}

std::optional<Range> DynamicSection(const Target& target) {
    const std::string vector = target.ProcessFile("auxv");
    const uint64_t table = AuxiliaryValue(vector, AT_PHDR), count = AuxiliaryValue(vector, AT_PHNUM);
    uint64_t shift = 0;
    for (uint64_t i = 0; i < count; ++i) {
        const Elf64_Phdr header = target.Read<Elf64_Phdr>(table + i * sizeof(Elf64_Phdr)).value_or(Elf64_Phdr{});
        if (header.p_type == PT_PHDR) shift = table - header.p_vaddr; // always the first
        if (header.p_type == PT_DYNAMIC) return Range{shift + header.p_vaddr, shift + header.p_vaddr + header.p_memsz, true};
    }
    return std::nullopt;
}

void AddText(const Target& target, uint64_t address, std::vector<Range>& ranges) {
    std::array<char, kPage> text;
    target.Read(address, std::as_writable_bytes(std::span(text)));
    ranges.push_back({address, address + strnlen(text.data(), text.size() - 1) + 1, true});
}

// The loader's list of modules, to which the program's dynamic section leads. It lies on the heap, so no byte beside it is taken.
void AddModuleList(const Target& target, std::vector<Range>& ranges) {
    const std::optional<Range> section = DynamicSection(target);
    if (!section) return;
    ranges.push_back(*section);
    uint64_t head = 0;
    for (uint64_t at = section->begin; at < section->end && !head; at += sizeof(Elf64_Dyn))
        if (const auto entry = target.Read<Elf64_Dyn>(at); entry && entry->d_tag == DT_DEBUG) head = entry->d_un.d_ptr;
    const auto list = target.Read<r_debug>(head);
    if (!list) return;
    ranges.push_back({head, head + sizeof(r_debug_extended), true});
    uint64_t at = uint64_t(list->r_map);
    for (size_t count = 0; count < kMostModules; ++count) {
        const auto module = target.Read<link_map>(at);
        if (!module) break;
        ranges.push_back({at, at + sizeof(link_map), true});
        if (module->l_name) AddText(target, uint64_t(module->l_name), ranges);
        at = uint64_t(module->l_next);
    }
}

std::vector<Range> WithoutOverlaps(std::vector<Range> ranges) {
    std::ranges::sort(ranges, [](const Range& a, const Range& b) { return std::tie(a.begin, b.end) < std::tie(b.begin, a.end); });
    std::vector<Range> apart;
    for (Range range : ranges) {
        if (!apart.empty()) range.begin = std::max(range.begin, apart.back().end);
        if (range.begin < range.end) apart.push_back(range);
    }
    return apart;
}

} // namespace

Contents ChooseContents(const Target& target, const Failure& failure, bool allMemory) {
    Contents contents;
    contents.threads = ThreadsAsTheyFailed(target, failure);
    contents.signal = target.Read<siginfo_t>(failure.signalInfo).value_or(siginfo_t{});
    std::vector<Range> ranges;
    AddModuleHeads(target, ranges);
    AddModuleList(target, ranges);
    if (allMemory) {
        for (const Mapping& mapping : target.Mappings())
            if (mapping.readable && mapping.writable) ranges.push_back({mapping.begin, mapping.end, true});
    } else {
        for (const Thread& thread : contents.threads)
            if (const auto stack = StackOf(target, thread)) ranges.push_back(*stack);
    }
    contents.ranges = WithoutOverlaps(std::move(ranges));
    return contents;
}

void BlankTexts(const Target& target, std::span<uint64_t> stack) {
    const auto isSmall = [](uint64_t half) { return std::abs(int64_t(int32_t(half))) <= UINT16_MAX; };
    for (uint64_t& word : stack) {
        if (isSmall(word) && isSmall(word >> 32)) continue;
        const Mapping* mapping = target.MappingFrom(word);
        if (!mapping || word < mapping->begin) word = 0;
    }
}

} // namespace trandle
