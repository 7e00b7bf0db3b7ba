#include "quillmod/depth/MarketDepthMgr.h"

#include "outside/tolbrin/BookRecords.h"
#include "quillmod/feeds/FeedOwner.h"

#include <algorithm>

constexpr int kRefreshBooks = 15;

CMarketDepthMgr::CMarketDepthMgr(FeedOwner& manager, std::string server, std::string user, std::string password)
    : CFeedMgr(manager, std::move(server), std::move(user), std::move(password), "MarketDepthMgr"), m_lock(manager.IsSingleThreaded()) {}

// Hosts may still hold a book; it stays readable.
CMarketDepthMgr::~CMarketDepthMgr() {
    for (const auto& [key, book] : m_books) m_manager.KeepUntilEnd(book);
}

int CMarketDepthMgr::Disconnect() {
    CloseConnection();
    ReportStatus(kStatusDisconnected, 0);
    return 0;
}

template <class Call> void CMarketDepthMgr::ForEachBook(Call call) {
    const IAutoLock lock(&m_lock);
    std::vector<BookPointer> books;
    for (const auto& [key, book] : m_books) books.push_back(book);
    for (const BookPointer& book : books) call(*book);
}

void CMarketDepthMgr::RefreshBooks() {
    ForEachBook([](InternalMarketDepth& book) { book.Refresh(); });
}

void CMarketDepthMgr::OnConnected() {
    CFeedMgr::OnConnected();
    RefreshBooks();
}

int CMarketDepthMgr::OnMessage(int kind, int sub, const char* text, int, const void* data, int length) {
    if (TakeConnectionNotice(kind, sub)) return 0;
    switch (kind) {
    case kRefreshBooks: RefreshBooks(); break;
    case tolbrin::kBookStatus: ForEachBook([&](InternalMarketDepth& book) { book.TakeStatus(text ? text : ""); }); break;
    default: {
        constexpr int kCodedRecords = 55; // with another code than 0 they are none
        DepthMessage message;
        if ((kind == kCodedRecords && sub) || length <= 0
            || !ReadDepthMessage(kind, {static_cast<const uint8_t*>(data), size_t(length)}, message))
            break;
        const std::string symbol = text ? text : "";
        ForEachBook([&](InternalMarketDepth& book) { book.Take(symbol, message); });
    }
    }
    return 0;
}

IMarketDepth* CMarketDepthMgr::Subscribe(const std::string& symbol, IMarketDepthListener* listener, Quillmod::DEPTHTYPE type) {
    const IAutoLock lock(&m_lock);
    BookPointer& book = m_books[InternalMarketDepth::KeyOf(symbol, type)];
    if (!book) book = std::make_shared<InternalMarketDepth>(m_manager, m_all, symbol, type);
    book->AddListener(listener);
    return book.get();
}

void CMarketDepthMgr::Unsubscribe(IMarketDepth* book, IMarketDepthListener* listener) {
    const IAutoLock lock(&m_lock);
    const auto found = std::ranges::find_if(m_books, [&](const auto& entry) { return entry.second.get() == book; });
    if (found == m_books.end()) return;
    found->second->RemoveListener(listener);
    if (!found->second->HasListeners()) m_books.erase(found);
}
