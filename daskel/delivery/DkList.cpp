#include "daskel/delivery/DkList.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/Delivery.h"
#include "formats/records/FieldIds.h"
#include "platform/core/include/File.h"

namespace {

constexpr std::string_view kFileListName = "LIST_FILE";
constexpr std::string_view kListedFiles[] = {".TAB", ".HTM", ".tab", ".htm", "ZAZIRIZ.TXT"};
constexpr char kFileLetter = 'F';
constexpr auto kFileNameField = fields::Id(3), kFileTimeField = fields::ExchangeTime, kFileAddressField = fields::Id(64);

// Always of the program's own file folder, whatever folder the client has named.
std::deque<std::vector<uint8_t>> ListFiles() {
    std::deque<std::vector<uint8_t>> notices;
    for (const FoundFile& file : FindFiles(Options().FileFolder() + "*.*")) {
        const bool listed = std::ranges::any_of(kListedFiles, [&](std::string_view part) { return Contains(file.name, part); });
        if (!listed || file.folder || file.size <= 0 || file.name.starts_with('.')) continue;
        CLastRecType notice;
        notice.AddByteField(fields::Letter, kFileLetter);
        notice.AddStringField(fields::Key, kFileListName);
        notice.AddStringField(kFileAddressField, Options().url);
        notice.AddStringField(kFileNameField, file.name);
        notice.AddIntField(kFileTimeField, kFieldTime, int32_t(file.write));
        notices.push_back(notice.ToBlock());
    }
    return notices;
}

} // namespace

void CDkList::AddRequest(const std::string& text, const ItemList& items) {
    Request request{text, items};
    if (std::ranges::find(m_requests, request) == m_requests.end()) m_requests.push_back(std::move(request));
}

void CDkList::Remove(std::string_view text) {
    if (!IsEmpty() && First().text == text) Restart();
    std::erase_if(m_requests, [&](const Request& request) { return request.text == text; });
}

std::string CDkList::PopFirst() {
    std::string text = std::move(m_requests.front().text);
    m_requests.pop_front();
    Restart();
    return text;
}

void CDkList::Restart() {
    m_walk.reset();
    m_files.reset();
}

CDkList::Step CDkList::GetNext(const CDkSockSv& client, std::span<uint8_t> buffer) {
    const std::string& text = First().text;
    if (Contains(text, kFileListName)) return NextFile(buffer);

    const bool snapshot = Contains(text, "VESKCOMMAND_SNAP");
    if (!m_walk) m_walk.emplace(client.Home(), snapshot ? SnapshotRequestForm(text) : text);
    const CDBBase* record = m_walk->Next();
    if (!record || !client.Rights().CanSendRecord(client.Home().db.tables, *record)) return {.ended = m_walk->HasEnded()};
    const OutputOptions options{
        .regional = m_walk->RegionalLetter(), .snapshot = snapshot, .extended = bool(client.AnswerFlags() & kAskExtended)};
    return {false, CND::MakeBinaryRecord(*record, buffer, client.AnswerFlags(), options), record->GetSymbol()};
}

CDkList::Step CDkList::NextFile(std::span<uint8_t> buffer) {
    if (!m_files) m_files = ListFiles();
    if (m_files->empty()) return {.ended = true};
    const int length = CopyBlock(m_files->front(), buffer);
    m_files->pop_front();
    return {.length = length};
}
