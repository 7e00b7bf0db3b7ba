// News headlines, stored under their key (service code and story number), and for each symbol the keys of the headlines about it.
#pragma once
#include "daskel/records/RecordStore.h"

#include <optional>
#include <vector>

class CHeadline : public CDBBase {
public:
    CHeadline() { kind = kHeadline; }
    void Reset() override;
    std::unique_ptr<CDBBase> Clone() const override { return std::make_unique<CHeadline>(*this); }

    // All are false for bytes that are too few, or a headline that is to be dropped.
    bool LoadBinary(std::span<const uint8_t> body, BinaryLayout) override;
    bool LoadNewsMessage(std::span<const uint8_t> body, std::string_view key);
    bool LoadNewsMessage2(std::span<const uint8_t> body, std::string_view key);
    void AddSymbol(std::string_view symbol);
    void SetServiceCode(std::string_view code) { m_news.service = code; }

    int Update(RecordStore& store, UpdateMode mode) override;
    int Merge(const CDBBase& incoming) override;
    int MakeVesk(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options = {}) const override;

    const std::vector<std::string>& Symbols() const { return m_news.symbols; } // categories begin with "#"
    const std::string& GetText() const { return m_news.text; }
    const std::string& GetServiceCode() const { return m_news.service; }
    const std::string& GetStoryNumberText() const { return m_news.storyNumber; }
    std::optional<int64_t> Time() const { return m_news.time; }
    bool IsForAll(const FeedState& feed) const; // or only for news servers, since the program has one itself

private:
    struct News {
        std::vector<std::string> symbols;
        std::string text, service, storyNumber;
        std::optional<int64_t> time;
        std::optional<int32_t> value1, value2; // with which the story is asked for
        bool operator==(const News&) const = default;
    };
    struct MessageLayout;

    bool LoadMessage(std::span<const uint8_t> body, std::string_view key, const MessageLayout& layout);
    CHeadline* Store(RecordStore& store) const;
    bool Repeats(const CHeadline& stored) const;
    void NoteNewsDay(RecordStore& store) const;
    bool IsOfEarlierDay(int64_t newsDay) const;
    std::vector<uint8_t> BinaryBody(uint32_t outputFlags, int offsetMinutes) const;
    int MakeTextForm(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const;

    News m_news;
    std::array<uint8_t, 2> m_status{};
    bool m_delivered = false; // of a stored one: all its clients have had it
};

class CHeadlineSymbol : public CDBBase {
public:
    CHeadlineSymbol() { kind = kHeadlineSymbol; }
    std::unique_ptr<CDBBase> Clone() const override { return std::make_unique<CHeadlineSymbol>(*this); }

    bool AddEntry(std::string_view key); // false when it is there
    void RemoveEntry(std::string_view key) { std::erase(m_entries, key); }
    const std::vector<std::string>& Entries() const { return m_entries; }

private:
    std::vector<std::string> m_entries;
};

int GetHeadlineCount(const RecordStore& store, std::string_view symbol);
const CHeadline* GetHeadlineForSymbol(const RecordStore& store, std::string_view symbol, size_t index); // none behind the last
void DeleteHeadline(RecordStore& store, std::string key);                        // also from the lists of its symbols
void RefreshStocks(RecordStore& store, const std::vector<std::string>& symbols); // their new counts of headlines and stories go out
bool IsSameLocalDay(int64_t a, int64_t b);
