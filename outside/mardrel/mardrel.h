// The news library, a module that the news program loads. Its objects are shared by count and may be used from any thread; sinks are
// called on the library's own.
#pragma once
#include "outside/mardrel/HeadlineRecord.h"
#include "platform/core/include/Variant.h"

#include <memory>
#include <span>
#include <string>

enum class QueryState : int32_t { Disconnected = 0, Connecting = 1, Connected = 2, WaitRetry = 3 };
enum class QueryProperty : int32_t {
    Number = 0,
    State = 1,
    Count = 2,
    Text = 4,
    Downloading = 5,
    Omitted = 6
}; // Omitted: history beyond the maximum
enum class ServiceQuestion { Supported = 0, Default = 1, Values = 2 };

constexpr uint32_t kLiveHeadlines = 0x10000001; // the flags of headlines that have just come in; history has none

// The headlines that a selection found when the cursor was opened, in its order and with the marks that they had then. It starts on the
// first row. One thread at a time moves it.
class NewsCursor {
public:
    virtual ~NewsCursor() = default;
    virtual void MoveNext() = 0;
    virtual void MovePrevious() = 0;
    virtual void MoveFirst() = 0;
    virtual void MoveLast() = 0;
    virtual void MoveTo(int row) = 0;
    virtual bool IsAfterLast() const = 0;
    virtual bool IsBeforeFirst() const = 0;
    virtual int RowCount() const = 0;
    [[nodiscard]] virtual bool ReadFields(HeadlineRecord& record, std::span<const HeadlineField> fields = {}) const = 0; // none: all
    [[nodiscard]] virtual bool ReadHeadline(HeadlineRecord& record, bool& storyAvailable) const = 0;
    virtual int FindRow(int32_t headlineId) const = 0; // -1 when it isn't among the rows; the cursor stays where it is
};

class NewsQuerySink {
public:
    virtual void OnPropertyChanged(QueryProperty property, const CVariant& before, const CVariant& now) = 0;
    virtual void OnHeadlines(uint32_t flags, const std::shared_ptr<NewsCursor>& headlines) = 0; // newest first
    virtual void OnHeadlineChanged(const std::shared_ptr<NewsCursor>& headlines) = 0;           // all that one command has marked

protected:
    ~NewsQuerySink() = default;
};

class NewsQuery {
public:
    virtual ~NewsQuery() = default;
    // `repeated`: the same query again after a lost connection. It keeps its headlines and gets those that it has missed.
    [[nodiscard]] virtual bool SetQuery(std::u16string_view text, bool repeated) = 0;

    // "SET;2=1;11==501 OR 11==502" marks, "DELETE;11==501" deletes, both for all queries and for good. "DELETE;*" only empties this one.
    [[nodiscard]] virtual bool Execute(std::u16string_view command) = 0;
    [[nodiscard]] virtual bool GetProperty(QueryProperty property, CVariant& out) const = 0;
    virtual QueryState GetState() const = 0;

    // "4==17 AND 2==0;5 -10": conditions, then sort fields. Without field 4 it looks among the headlines of all queries. Null for a
    // text that isn't understood.
    virtual std::shared_ptr<NewsCursor> OpenCursor(std::u16string_view selection) = 0;

    virtual void Advise(NewsQuerySink& sink) = 0;
    virtual void Unadvise(NewsQuerySink& sink) = 0; // when it returns, the sink is called no more
};

class NewsServiceSink {
public:
    virtual void OnServiceAdded(int32_t service) = 0;
    virtual void OnServiceRemoved(int32_t service) = 0;
    // A new sink is told the present states at once. The lists of sources and categories are known from the first Connected on.
    virtual void OnServiceChanged(std::u16string_view name, QueryState state) = 0;

protected:
    ~NewsServiceSink() = default;
};

struct NewsServiceRecord {
    int32_t number;
    std::u16string_view name;
    const char* icon; // a picture's name
};

class NewsServer {
public:
    virtual ~NewsServer() = default;
    [[nodiscard]] virtual int Initialize(std::u16string_view iniName) = 0; // below 0: failed
    virtual void Shutdown() = 0;
    virtual void AddServiceSink(NewsServiceSink& sink) = 0;
    virtual void RemoveServiceSink(NewsServiceSink& sink) = 0; // when it returns, the sink is called no more
    virtual std::shared_ptr<NewsQuery> CreateQuery() = 0;
    virtual std::shared_ptr<NewsQuery> OpenQuery(int32_t number) = 0; // null unless somebody still holds it

    // `key` is the name of a query field; no service means the server itself. False: no answer.
    [[nodiscard]] virtual bool ServiceInfo(std::u16string_view service, std::u16string_view key, CVariant& out,
                                           ServiceQuestion question) const = 0;
    virtual std::u16string ServiceName(int32_t number) const = 0;
    virtual const NewsServiceRecord* FindService(int32_t number) const = 0;
    virtual const NewsServiceRecord* FindService(std::u16string_view name) const = 0;
};

extern "C" int CreateServer(std::shared_ptr<NewsServer>* server); // below 0: failed
