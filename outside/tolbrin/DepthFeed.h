// The depth books of the exchanges: a full book first, then its changes.
#pragma once
#include "outside/tolbrin/Feed.h"

#include <tuple>

namespace tolbrin {

struct BookLayout;

class DepthFeed : public LineFeed {
public:
    using LineFeed::LineFeed;
    void OpenBook(Book book, int flag, const std::string& symbol);
    void CloseBook(Book book, int flag, const std::string& symbol);

private:
    using BookKey = std::tuple<Book, int, std::string>;
    struct OpenedBook {
        const BookLayout* layout;
        std::string symbol;
        Instrument instrument;
        int question = 0;
        bool hasRows = false;
    };
    void AskForRows(const BookKey& key, const std::shared_ptr<OpenedBook>& opened, int failures);
    void PostRows(OpenedBook& book, std::string_view rows);
    void OnClosed() override;

    std::map<BookKey, std::shared_ptr<OpenedBook>> m_books;
};

} // namespace tolbrin
