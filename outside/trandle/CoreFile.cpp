#include "outside/trandle/CoreFile.h"

#include <cerrno>
#include <elf.h>
#include <sys/procfs.h>
#include <unistd.h>

namespace trandle {
namespace {

constexpr size_t kPiece = 4 << 20; // so much is held in memory at a time

template <class T> std::string_view BytesOf(const T& value) { return {reinterpret_cast<const char*>(&value), sizeof value}; }

void AddNote(std::string& notes, uint32_t type, std::string_view content) {
    constexpr std::string_view kOwner("CORE", sizeof "CORE");
    notes += BytesOf(Elf64_Nhdr{uint32_t(kOwner.size()), uint32_t(content.size()), type});
    for (const std::string_view part : {kOwner, content}) {
        notes += part;
        while (notes.size() % sizeof(uint32_t)) notes += '\0';
    }
}

std::string FileList(const Target& target) {
    std::string places, names;
    uint64_t count = 0;
    for (const Mapping& mapping : target.Mappings()) {
        if (!mapping.IsFile()) continue;
        ++count;
        for (const uint64_t number : {mapping.begin, mapping.end, mapping.offset / kPage}) places += BytesOf(number);
        names += mapping.name + '\0';
    }
    return std::string(BytesOf(count)).append(BytesOf(kPage)) + places + names;
}

// The registers for floating point are left out: texts are copied through them.
std::string Notes(const Target& target, const Contents& contents, const std::string& remark) {
    std::string notes;
    elf_prpsinfo process{};
    process.pr_pid = target.Process();
    const std::string name = target.ProcessFile("comm");
    name.substr(0, name.find('\n')).copy(process.pr_fname, sizeof process.pr_fname - 1);
    remark.copy(process.pr_psargs, sizeof process.pr_psargs - 1);
    AddNote(notes, NT_PRPSINFO, BytesOf(process));
    AddNote(notes, NT_AUXV, target.ProcessFile("auxv"));
    AddNote(notes, NT_FILE, FileList(target));
    for (const Thread& thread : contents.threads) {
        elf_prstatus status{};
        status.pr_pid = thread.id;
        status.pr_info.si_signo = contents.signal.si_signo; // as in the system's own core files, every thread names it
        status.pr_cursig = short(status.pr_info.si_signo);
        static_assert(sizeof status.pr_reg == sizeof thread.registers);
        std::memcpy(&status.pr_reg, &thread.registers, sizeof status.pr_reg);
        AddNote(notes, NT_PRSTATUS, BytesOf(status));
        if (status.pr_cursig && &thread == &contents.threads.front()) AddNote(notes, NT_SIGINFO, BytesOf(contents.signal));
    }
    return notes;
}

uint64_t PageEnd(uint64_t address) { return (address + kPage - 1) / kPage * kPage; }

// Debuggers expect whole pages. What was not chosen of them is written as zeros.
std::vector<Range> Segments(const std::vector<Range>& ranges) {
    std::vector<Range> segments;
    for (const Range& range : ranges) {
        const uint64_t begin = range.begin / kPage * kPage;
        if (segments.empty() || begin >= segments.back().end) segments.push_back({begin, 0, range.writable});
        segments.back().end = PageEnd(range.end);
    }
    return segments;
}

// The ranges are sorted and don't overlap.
void ReadChosen(const Target& target, const std::vector<Range>& ranges, uint64_t address, std::span<uint64_t> piece) {
    const uint64_t pieceEnd = address + piece.size_bytes();
    for (auto range = std::ranges::upper_bound(ranges, address, {}, &Range::end); range != ranges.end() && range->begin < pieceEnd;
         ++range) {
        const uint64_t begin = std::max(range->begin, address), size = std::min(range->end, pieceEnd) - begin, offset = begin - address;
        target.Read(begin, std::as_writable_bytes(piece).subspan(offset, size));
        if (range->stack) BlankTexts(target, piece.subspan(offset / sizeof(uint64_t), size / sizeof(uint64_t)));
    }
}

std::string Head(const std::vector<Range>& ranges, const std::string& notes) {
    const Elf64_Ehdr file = {.e_ident = {ELFMAG0, ELFMAG1, ELFMAG2, ELFMAG3, ELFCLASS64, ELFDATA2LSB, EV_CURRENT},
                             .e_type = ET_CORE,
                             .e_machine = EM_X86_64,
                             .e_version = EV_CURRENT,
                             .e_phoff = sizeof(Elf64_Ehdr),
                             .e_ehsize = sizeof(Elf64_Ehdr),
                             .e_phentsize = sizeof(Elf64_Phdr),
                             .e_phnum = uint16_t(ranges.size() + 1)};
    std::string head(BytesOf(file));
    uint64_t offset = sizeof file + file.e_phnum * sizeof(Elf64_Phdr);
    head += BytesOf(Elf64_Phdr{.p_type = PT_NOTE, .p_offset = offset, .p_filesz = notes.size(), .p_align = sizeof(uint32_t)});
    offset = PageEnd(offset + notes.size());
    for (const Range& range : ranges) {
        const uint64_t size = range.end - range.begin;
        const uint32_t rights = range.writable ? PF_R | PF_W : PF_R | PF_X;
        head += BytesOf(Elf64_Phdr{PT_LOAD, rights, offset, range.begin, 0, size, size, kPage});
        offset += size;
    }
    head += notes;
    head.resize(PageEnd(head.size()));
    return head;
}

int WriteAll(int file, std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t written = write(file, bytes.data(), bytes.size());
        if (written <= 0) return written < 0 ? errno : ENOSPC;
        bytes.remove_prefix(size_t(written));
    }
    return 0;
}

} // namespace

int WriteCoreFile(int file, Target& target, const Contents& contents, const std::string& remark) {
    const std::vector<Range> segments = Segments(contents.ranges);
    if (segments.size() + 1 >= PN_XNUM) return EFBIG;
    std::string pending = Head(segments, Notes(target, contents, remark));
    std::vector<uint64_t> piece;
    for (const Range& segment : segments) {
        for (uint64_t at = segment.begin; at < segment.end; at += kPiece) {
            const size_t size = std::min(kPiece, segment.end - at);
            piece.assign(size / sizeof(uint64_t), 0);
            ReadChosen(target, contents.ranges, at, piece);
            pending.append(reinterpret_cast<const char*>(piece.data()), size);
            if (pending.size() < kPiece) continue;
            if (const int error = WriteAll(file, pending)) return error;
            pending.clear();
        }
    }
    target.Resume();
    return WriteAll(file, pending);
}

} // namespace trandle
