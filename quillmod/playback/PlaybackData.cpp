#include "quillmod/include/TickPlayback.h"

void PlaybackData::SetKind(Kind kind) {
    m_kind = kind;
    m_comment.clear();
}

void PlaybackData::SetPrice(double price) {
    SetKind(Kind::Trade);
    m_price = price;
}

void PlaybackData::SetBidAsk(double bid, double ask, int bidSize, int askSize, std::string_view bidExchange, std::string_view askExchange) {
    SetKind(Kind::Quote);
    m_bid = bid;
    m_ask = ask;
    m_bidSize = bidSize;
    m_askSize = askSize;
    m_bidExchange = bidExchange;
    m_askExchange = askExchange;
}

void PlaybackData::SetComment(std::string_view text) {
    m_kind = Kind::Comment;
    m_comment = text;
}
