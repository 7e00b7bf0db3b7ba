#include "outside/tolbrin/NewsFeed.h"

#include "outside/tolbrin/Log.h"
#include "outside/tolbrin/NewsRecords.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/File.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace tolbrin {
namespace {

enum Kind { kServices = 5, kStory = 10, kShortHeadlines = 31, kLongHeadlines = 72, kNoHeadline = 74 };

constexpr int kMostHeadlines = 1000;

void PutHeadline(uint8_t* out, const HeadlineLayout& layout, const HeadlineRequest& request, std::string_view row) {
    namespace at = headline_tail;
    RowReader in(row);
    const std::string_view key = in.Text();
    const size_t dash = key.find('-');
    uint8_t* tail = out + layout.Tail();
    if (layout.size == kLongHeadline.size) Put32le(out + layout.kRequestKind, uint32_t(request.kind));
    Put32le(tail + at::kTime, uint32_t(in.Number()));
    PutText(tail + at::kSymbols, in.Text(), at::kListWidth - 1);
    PutText(tail + at::kCategories, in.Text(), at::kListWidth - 1);
    PutText(tail + at::kServices, in.Text(), at::kServicesWidth - 1);
    PutText(out + layout.kText, in.Text(), layout.textWidth - 1);
    Put16le(tail + at::kKeyFirst, uint16_t(ParseInt(key.substr(0, dash))));
    Put32le(tail + at::kKeySecond, dash == key.npos ? 0 : uint32_t(ParseInt64(key.substr(dash + 1))));
    Put32le(tail + at::kIsLast, 1); // the answer comes in one message
    Put32le(tail + at::kTransaction, uint32_t(request.transaction));
}

// In capitals, with one blank before and after each word.
std::string SpacedWords(std::string_view text) {
    std::string spaced = " ";
    for (const char c : text) {
        if (IsLetter(c) || IsDigit(c))
            spaced += ToUpper(c);
        else if (spaced.back() != ' ')
            spaced += ' ';
    }
    return spaced.back() == ' ' ? spaced : spaced + ' ';
}

std::string RowsWithWord(std::string_view rows, const std::string& word, int most) {
    const std::string wanted = SpacedWords(word);
    std::string kept;
    ForEachRow(rows, [&](std::string_view row) {
        const std::string_view headline = row.substr(row.rfind('\t') + 1);
        if (SpacedWords(headline).find(wanted) != std::string::npos && most-- > 0) (kept += row) += '\n';
    });
    return kept;
}

} // namespace

void NewsFeed::OnOpened() {
    LineFeed::OnOpened();
    m_line.Ask("NEWS\tservices", [this](Answer& answer) {
        std::string lines;
        ForEachRow(answer.rows, [&](std::string_view row) {
            RowReader in(row);
            lines += in.Text();
            (lines += ',') += in.Text();
            lines += '\n';
        });
        Post({kServices, 0, "", {lines.begin(), lines.end()}});
    });
}

void NewsFeed::OnClosed() {
    LineFeed::OnClosed();
    m_live[0] = m_live[1] = 0;
}

void NewsFeed::RequestHeadlines(HeadlineRequest request) {
    const bool live = request.kind == kNewsLive;
    const int most = request.most > 0 ? std::min(request.most, kMostHeadlines) : kMostHeadlines;
    const bool sifted = request.wholeWords && !request.keyword.empty(); // the market also finds a keyword within a word
    const std::string line = Format("NEWS\t%s\t%s\t%s\t%s\t%s\t%d", live ? "live" : "list", request.symbol, request.category,
                                    request.service, request.keyword, sifted ? kMostHeadlines : most);
    if (!live) {
        m_line.Ask(line, [this, request, most, sifted](Answer& answer) {
            CountAnswer(answer.status == kDone);
            PostHeadlines(request, sifted ? RowsWithWord(answer.rows, request.keyword, most) : answer.rows);
        });
        return;
    }
    int& question = m_live[request.longRecords];
    if (!question)
        question = m_line.Follow(line, [this, request](std::string_view row) { PostHeadlines(request, std::string(row) + '\n'); });
}

void NewsFeed::PostHeadlines(const HeadlineRequest& request, std::string_view rows) {
    const HeadlineLayout& layout = request.longRecords ? kLongHeadline : kShortHeadline;
    const size_t count = size_t(std::count(rows.begin(), rows.end(), '\n'));
    m_mailbox->Count([&](Statistics& s) { s.headlines += uint32_t(count); });
    std::vector<uint8_t> data(std::max<size_t>(count, 1) * layout.size);
    uint8_t* out = data.data();
    ForEachRow(rows, [&](std::string_view row) {
        PutHeadline(out, layout, request, row);
        out += layout.size;
    });
    // Nothing found: a record that ends the answer and is no headline.
    if (!count) PutHeadline(out, layout, request, "");
    Post({count ? (request.longRecords ? kLongHeadlines : kShortHeadlines) : kNoHeadline, 0, request.symbol, std::move(data)});
}

std::vector<uint8_t> NewsFeed::ShortHeadline(std::string_view row) {
    std::vector<uint8_t> record(kShortHeadline.size);
    PutHeadline(record.data(), kShortHeadline, {}, row);
    return record;
}

std::string NewsFeed::KeepAddress(const std::string& address) {
    const std::string path = TempFile(story_notice::kFilePrefix, TempFolder());
    if (!path.empty() && path.size() < story_notice::kPathWidth && WriteWholeFile(path, address)) return path;
    Log(0, "No file for a story's address can be made in " + TempFolder());
    return "";
}

void NewsFeed::RequestStory(uint16_t first, uint32_t second, const std::string& symbol, uint32_t requester) {
    m_line.Ask(Format("STORY\t%u-%u", first, second), [this, symbol, requester](Answer& answer) {
        CountAnswer(answer.status == kDone);
        // Without a file the notice names none, so that the requester doesn't wait for ever.
        const std::string path = KeepAddress(answer.rows.substr(0, answer.rows.find('\n')));
        std::vector<uint8_t> data(story_notice::kSize);
        PutText(&data[story_notice::kPath], path, story_notice::kPathWidth - 1);
        Put32le(&data[story_notice::kRequester], requester);
        Post({kStory, 0, symbol, std::move(data)});
    });
}

} // namespace tolbrin
