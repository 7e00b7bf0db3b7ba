#include "outside/tolbrin/MarketQuotes.h"

#include "formats/records/FieldIds.h"
#include "formats/records/QuoteBlocks.h"
#include "formats/records/RecordProtocol.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <utility>

namespace tolbrin {
namespace {

constexpr int kImageTime = 3000; // ms for all prices of a chain
constexpr int kPositionTime = 1000;
constexpr int kRedialTime = 500, kMostDials = 6;
constexpr size_t kItemsInRecord = 500, kStrikesInRecord = 250; // a record has less than 100,000 bytes
constexpr size_t kMostContracts = 100000;                      // as many symbols as a connection takes

// A contract's name goes on as a request, in which other texts could command the data-manager program.
bool IsContract(std::string_view name) { return !name.empty() && name.size() <= kLongestRequest && name.find_first_of(",()") == name.npos; }

// Prices and sizes of a record, and where the blocks of options and of regional exchanges keep them. Both mark them with the same bit.
struct Value {
    uint16_t field;
    int bit, strikeAt, regionalAt;
};
constexpr Value kValues[] = {
    {fields::Last, quote_bit::kLast, block_quote::kLast, block_quote::kLast},
    {fields::Bid, quote_bit::kBid, block_quote::kBid, block_quote::kBid},
    {fields::Ask, quote_bit::kAsk, block_quote::kAsk, block_quote::kAsk},
    {fields::High, quote_bit::kHigh, block_quote::kHigh, block_quote::kHigh},
    {fields::Low, quote_bit::kLow, block_quote::kLow, block_quote::kLow},
    {fields::Previous, quote_bit::kPrevious, block_quote::kPrevious, block_quote::kPrevious},
    {fields::Open, quote_bit::kOpen, block_quote::kOpen, block_quote::kOpen},
    {fields::Change, quote_bit::kChange, block_quote::kChange, block_quote::kChange},
    {fields::LastSize, quote_bit::kLastSize, series_quote::kLastSize, regional_entry::kLastSize},
    {fields::BidSize, quote_bit::kBidSize, series_quote::kBidSize, regional_entry::kBidSize},
    {fields::AskSize, quote_bit::kAskSize, series_quote::kAskSize, regional_entry::kAskSize},
    {fields::Volume, quote_bit::kVolume, series_quote::kVolume, regional_entry::kVolume},
};
struct BlockLayout {
    size_t size;
    int Value::*valueAt;
    int quote, presence; // where the quote begins in the entry, and its presence word in the quote
    int unitCode;
};
constexpr BlockLayout kStrikeLayout{strike_entry::kSize, &Value::strikeAt, strike_entry::kQuote, series_quote::kPresence,
                                    strike_entry::kBaseCode};
constexpr BlockLayout kRegionalLayout{regional_entry::kSize, &Value::regionalAt, 0, regional_entry::kPresence, regional_entry::kBaseCode};

void PutImage(std::span<const uint8_t> image, const BlockLayout& layout, uint8_t* out) {
    uint8_t* const quote = out + layout.quote;
    uint16_t present = 0;
    FieldCursor cursor(image);
    for (TypedField field; cursor.Next(field);) {
        for (const Value& value : kValues) {
            if (value.field != field.id) continue;
            Put32le(quote + value.*layout.valueAt, uint32_t(field.Int()));
            present |= uint16_t(1 << value.bit);
        }
        switch (field.id) {
        case fields::Unit: out[layout.unitCode] = uint8_t(field.Int()); break;
        case fields::Status: PutText(quote + block_quote::kStatus, field.Text(), block_quote::kStatusWidth); break;
        case fields::TradeTime:
        case fields::UpdateTime: {
            const bool trade = field.id == fields::TradeTime;
            quote[block_quote::kTimeFlags] |= trade ? block_quote::kHasTradeTime : block_quote::kHasUpdateTime;
            Put32le(quote + (trade ? block_quote::kTradeTime : block_quote::kUpdateTime), uint32_t(field.Int()));
            break;
        }
        }
    }
    Put16le(quote + layout.presence, present);
}

std::vector<uint8_t> EntryBlock(const BlockLayout& layout, size_t count) {
    std::vector<uint8_t> block(block_head::kSize + count * layout.size);
    Put32le(&block[block_head::kCount], uint32_t(count));
    return block;
}

CLastRecType Information(const std::string& key) {
    CLastRecType record;
    record.AddByteField(fields::Letter, 'Z');
    record.AddStringField(fields::Key, key);
    return record;
}

const char* ChainKind(QuoteText::Kind kind) {
    switch (kind) {
    case QuoteText::Futures: return "F";
    case QuoteText::FutureOptions: return "FO";
    case QuoteText::Spreads: return "S";
    case QuoteText::Regionals: return "R";
    default: return "O";
    }
}

} // namespace

void MarketQuotes::Request(const std::string& text, const QuoteText& meaning, bool lasting) {
    switch (meaning.kind) {
    case QuoteText::Position: return FollowPosition(meaning, lasting);
    case QuoteText::Regionals: return SendRegionals(meaning, lasting);
    case QuoteText::Roots: return SendRoots(meaning);
    case QuoteText::OptionName:
    case QuoteText::PositionName: return SendName(meaning);
    case QuoteText::Strikes: return SendStrikes(text, meaning);
    case QuoteText::RootEnd: return EndRoot(text, meaning);
    default: break;
    }
    if (lasting)
        FollowChain(meaning);
    else if (meaning.named)
        End(text, meaning.number);
    else if (meaning.kind == QuoteText::Options)
        SendOptions(text, meaning);
    else
        SendContracts(text, meaning);
}

// --- The market's line ---

void MarketQuotes::Ask(const std::string& request, MarketLine::Done done) {
    if (m_wire.IsOpen()) return m_line.Ask(request, std::move(done));
    m_waiting.emplace_back(request, std::move(done));
    if (!m_redialTime) Dial();
}

void MarketQuotes::Dial() {
    m_redialTime = 0;
    if (!std::exchange(m_dialed, true)) m_wire.Dial(DialMarket("", MarketPort::Line));
}

void MarketQuotes::OnWire(Wire::Event event, std::span<const uint8_t> bytes) {
    if (event == Wire::Event::Data) return m_line.Receive(bytes);
    m_dialed = event == Wire::Event::Opened;
    if (event == Wire::Event::Lost) { // no answer is not an empty one
        for (auto& [request, done] : m_line.TakeQuestions()) Ask(request, std::move(done));
        return;
    }
    // When the market has died, the feed's loss is told a moment later; an empty answer before it would pass for an empty chain.
    if (!m_dialed && ++m_failedDials < kMostDials) {
        m_redialTime = TickCount64() + kRedialTime;
        return;
    }
    m_failedDials = 0;
    for (auto& [request, done] : std::exchange(m_waiting, {})) {
        Answer none{"", kUnknown, ""};
        if (m_dialed)
            m_line.Ask(request, std::move(done));
        else
            done(none);
    }
}

void MarketQuotes::AskChain(const char* kind, const std::string& symbol, std::function<void(Contracts&)> done) {
    Ask(Format("CHAIN\t%s\t%s", kind, symbol), [done = std::move(done)](Answer& answer) {
        Contracts contracts;
        ForEachRow(answer.rows, [&](std::string_view row) {
            RowReader in(row);
            Contract contract;
            for (std::string Contract::*field : {&Contract::symbol, &Contract::underlying, &Contract::expiry, &Contract::strike,
                                                 &Contract::side, &Contract::interest, &Contract::code})
                contract.*field = in.Text();
            if (IsContract(contract.symbol) && contracts.size() < kMostContracts) contracts.push_back(std::move(contract));
        });
        done(contracts);
    });
}

// --- Images of the contracts ---

void MarketQuotes::WithImages(Contracts contracts, std::function<void(const Contracts&)> done) {
    if (contracts.empty()) return done(contracts);
    Gathering& gathering = m_gatherings.emplace_back();
    gathering.contracts = std::move(contracts);
    for (size_t i = 0; i < gathering.contracts.size(); ++i) gathering.missing.emplace(gathering.contracts[i].symbol, i);
    gathering.until = TickCount64() + kImageTime;
    gathering.done = std::move(done);
    for (const Contract& contract : gathering.contracts) m_source.AskImage(contract.symbol);
}

// One image serves all that wait for it: the data-manager program sends a client no second one.
bool MarketQuotes::TakeImage(const std::string& key, std::span<const uint8_t> fields) {
    bool taken = false;
    for (Gathering& gathering : m_gatherings) {
        const auto [first, last] = gathering.missing.equal_range(key);
        if (first == last) continue;
        for (auto place = first; place != last; ++place) {
            std::vector<uint8_t>& image = gathering.contracts[place->second].image;
            image.assign(fields.begin(), fields.end());
            if (fields.empty()) image.resize(kFieldHeadSize); // the end field alone stands for "no data"
        }
        gathering.missing.erase(first, last);
        if (gathering.missing.empty()) gathering.until = TickCount64();
        taken = true;
    }
    return taken;
}

void MarketQuotes::Serve() {
    m_wire.Serve(true);
    const uint64_t now = TickCount64();
    if (m_redialTime && now >= m_redialTime) Dial();
    if (!m_positions.empty() && now >= m_positionTime) CheckPositions();
    for (auto gathering = m_gatherings.begin(); gathering != m_gatherings.end();) {
        if (gathering->until > now) {
            ++gathering;
            continue;
        }
        const Gathering complete = std::move(*gathering);
        gathering = m_gatherings.erase(gathering);
        complete.done(complete.contracts);
    }
}

uint64_t MarketQuotes::NextTime() const {
    uint64_t next = Earliest({m_positions.empty() ? 0 : m_positionTime, m_redialTime});
    for (const Gathering& gathering : m_gatherings) next = Earliest({next, gathering.until});
    return next;
}

// --- Answers ---

void MarketQuotes::SendOptions(const std::string& text, const QuoteText& meaning) {
    AskChain("O", meaning.symbol, [this, text, meaning](Contracts& contracts) {
        for (size_t first = 0; first < contracts.size(); first += kItemsInRecord) {
            std::vector<std::string> items;
            for (size_t i = first; i < std::min(first + kItemsInRecord, contracts.size()); ++i) {
                const Contract& c = contracts[i];
                items.push_back(Format("%d|%s|%d|%s|%d|%s|%d|%s|%d|%s|", fields::Symbol, c.symbol, fields::Underlying, c.underlying,
                                       fields::ExpiryText, c.expiry, fields::Strike, c.strike, fields::OptionCode, c.code));
            }
            CLastRecType record = Information(meaning.key);
            record.AddStringArrayField(fields::ContractList, items);
            m_source.PostRecord(record);
        }
        End(text, meaning.number);
    });
}

void MarketQuotes::SendContracts(const std::string& text, const QuoteText& meaning) {
    AskChain(ChainKind(meaning.kind), meaning.symbol, [this, text, meaning](Contracts& contracts) {
        WithImages(std::move(contracts), [this, text, meaning](const Contracts& all) {
            for (const Contract& contract : all) {
                CLastRecType record;
                if (contract.image.size() > kFieldHeadSize) {
                    record.LoadData(contract.image);
                } else {
                    record.AddByteField(fields::Letter, meaning.kind == QuoteText::FutureOptions ? 'I'
                                                        : meaning.kind == QuoteText::Spreads     ? 'Y'
                                                                                                 : 'H');
                    record.AddStringField(fields::Key, contract.symbol);
                }
                record.AddLongField(fields::RequestNumber, meaning.number);
                if (meaning.kind == QuoteText::FutureOptions) record.AddStringField(fields::Underlying, contract.underlying);
                m_source.PostRecord(record);
            }
            End(text, meaning.number);
        });
    });
}

CLastRecType MarketQuotes::StrikesRecord(const std::string& key, std::span<const Contract> contracts) {
    using namespace strike_item;
    std::vector<uint8_t> block = EntryBlock(kStrikeLayout, contracts.size());
    std::vector<std::string> names;
    bool fits = true;
    uint8_t* out = block.data() + block_head::kSize;
    for (const Contract& contract : contracts) {
        PutImage(contract.image, kStrikeLayout, out);
        Put32le(out + strike_entry::kInterest, uint32_t(ParseInt(contract.interest)));
        uint8_t* item = out + strike_entry::kItem;
        PutText(item + kSymbol, contract.symbol, kSymbolWidth - 1);
        PutText(item + kUnderlying, contract.underlying, kSymbolWidth - 1);
        PutText(item + kSide, contract.side, 1);
        PutText(item + kCode, contract.code, kCodeWidth - 1);
        PutText(item + kExpiry, contract.expiry, kExpiryWidth - 1);
        PutDoubleLe(item + kStrike, ParseDouble(contract.strike));
        out += kStrikeLayout.size;
        fits = fits && std::max(contract.symbol.size(), contract.underlying.size()) < kSymbolWidth;
        names.push_back(Format("%d|%s|%d|%s|", fields::Symbol, contract.symbol, fields::Underlying, contract.underlying));
    }
    CLastRecType record;
    record.AddByteField(fields::Letter, 'B');
    record.AddStringField(fields::Key, key);
    if (!fits) record.AddStringArrayField(fields::ContractList, names); // whole, for each entry
    record.AddRawField(fields::Strikes, kFieldBytes, block);
    return record;
}

void MarketQuotes::SendStrikes(const std::string& text, const QuoteText& meaning) {
    ++m_strikes[meaning.symbol].running;
    AskChain("O", meaning.symbol, [this, text, meaning](Contracts& contracts) {
        WithImages(std::move(contracts), [this, text, meaning](const Contracts& all) {
            for (std::span<const Contract> left = all; !left.empty();) {
                const size_t count = std::min(left.size(), kStrikesInRecord);
                m_source.PostRecord(StrikesRecord(text, left.first(count)));
                left = left.subspan(count);
            }
            const auto strikes = m_strikes.find(meaning.symbol);
            if (strikes == m_strikes.end() || --strikes->second.running > 0) return;
            const auto ends = std::move(strikes->second.ends);
            m_strikes.erase(strikes);
            for (const auto& [end, number] : ends) End(end, number);
        });
    });
}

// The end of a root's list is asked for together with its strikes and follows them.
void MarketQuotes::EndRoot(const std::string& text, const QuoteText& meaning) {
    const auto strikes = m_strikes.find(meaning.symbol);
    if (strikes == m_strikes.end()) return End(text, meaning.number);
    strikes->second.ends.emplace_back(text, meaning.number);
}

void MarketQuotes::SendRegionals(const QuoteText& meaning, bool lasting) {
    if (lasting) FollowChain(meaning);
    AskChain("R", meaning.symbol, [this, meaning](Contracts& contracts) {
        WithImages(std::move(contracts), [this, meaning](const Contracts& all) {
            std::vector<uint8_t> block = EntryBlock(kRegionalLayout, all.size());
            uint8_t* out = block.data() + block_head::kSize;
            for (const Contract& contract : all) {
                PutImage(contract.image, kRegionalLayout, out);
                PutText(out + regional_entry::kExchangeLetter, contract.code, 1);
                PutText(out + regional_entry::kExchange, contract.underlying, 4);
                out += kRegionalLayout.size;
            }
            CLastRecType record;
            record.AddByteField(fields::Letter, 'B');
            record.AddStringField(fields::Key, meaning.symbol + "=*");
            if (meaning.number) record.AddLongField(fields::RequestNumber, meaning.number);
            record.AddRawField(fields::Regionals, kFieldBytes, block);
            m_source.PostRecord(record);
        });
    });
}

void MarketQuotes::SendRoots(const QuoteText& meaning) {
    AskChain("O", meaning.symbol, [this, meaning](Contracts& contracts) {
        CLastRecType record = Information(meaning.key);
        // Root, underlying, multiplier, factor, contract size, currency.
        if (!contracts.empty())
            record.AddStringArrayField(fields::OptionRoots, {Format("%s %s 1 1 100 USD", meaning.symbol, meaning.symbol)});
        else
            record.AddLongField(fields::NoRoots, 0);
        m_source.PostRecord(record);
    });
}

void MarketQuotes::SendName(const QuoteText& meaning) {
    Ask("CONVERT\t" + meaning.symbol, [this, meaning](Answer& answer) {
        const std::string name(RowReader(std::string_view(answer.rows).substr(0, answer.rows.find('\n'))).Text());
        CLastRecType record = Information(meaning.key);
        if (meaning.kind == QuoteText::OptionName) {
            if (!name.empty()) record.AddStringField(fields::OptionName, name);
        } else if (!name.empty()) {
            record.AddStringField(fields::AskedName, meaning.symbol);
            record.AddStringField(fields::ItsContract, name);
        }
        m_source.PostRecord(record);
    });
}

// --- What lasts ---

void MarketQuotes::FollowPosition(const QuoteText& meaning, bool lasting) {
    if (lasting) {
        Cancel(meaning);
        m_positions.insert(meaning.key);
    }
    AskContract(meaning.key, [this, position = meaning.key, lasting](const std::string& contract) {
        if (contract.empty()) return m_source.PostStatus(position, kNoData, kHasDetail, 1);
        MovePosition(position, contract);
        if (!lasting) m_source.AskImage(contract);
    });
}

void MarketQuotes::AskContract(const std::string& position, std::function<void(const std::string&)> done) {
    Ask("CONVERT\t" + position, [done = std::move(done)](Answer& answer) {
        const std::string contract = answer.rows.substr(0, answer.rows.find_first_of("\t\n"));
        done(IsContract(contract) ? contract : "");
    });
}

void MarketQuotes::MovePosition(const std::string& position, const std::string& contract) {
    std::erase_if(m_aliases, [&](const auto& alias) { return alias.second == position; });
    m_aliases[contract] = position;
    if (!m_positions.contains(position)) return;
    std::vector<std::string>& followed = m_followed[position];
    if (followed == std::vector{contract}) return;
    for (const std::string& old : std::exchange(followed, {contract})) m_source.Unsubscribe(old);
    m_source.Subscribe(contract);
}

// Contracts change at an exchange's midnight, which is a full minute of the market's clock however fast that runs.
void MarketQuotes::CheckPositions() {
    constexpr int kMinute = 60;
    m_positionTime = TickCount64() + kPositionTime;
    const int64_t minute = Now() / kMinute;
    if (std::exchange(m_positionMinute, minute) == minute) return;
    for (const std::string& position : m_positions)
        AskContract(position, [this, position](const std::string& contract) {
            if (!contract.empty() && m_positions.contains(position)) MovePosition(position, contract);
        });
}

void MarketQuotes::FollowChain(const QuoteText& meaning) {
    Cancel(meaning);
    m_followed[meaning.key];
    AskChain(ChainKind(meaning.kind), meaning.symbol, [this, key = meaning.key](Contracts& contracts) {
        const auto followed = m_followed.find(key);
        if (followed == m_followed.end() || !followed->second.empty()) return;
        for (const Contract& contract : contracts) {
            followed->second.push_back(contract.symbol);
            m_source.Subscribe(contract.symbol);
        }
    });
}

void MarketQuotes::Cancel(const QuoteText& meaning) {
    m_positions.erase(meaning.key);
    const auto followed = m_followed.find(meaning.key);
    if (followed == m_followed.end()) return;
    for (const std::string& symbol : followed->second) m_source.Unsubscribe(symbol);
    m_followed.erase(followed);
}

const std::string* MarketQuotes::AliasOf(const std::string& contract) const {
    const auto found = m_aliases.find(contract);
    return found == m_aliases.end() ? nullptr : &found->second;
}

void MarketQuotes::Reset() {
    m_wire.Close();
    m_line.Reset();
    m_dialed = false;
    m_failedDials = 0;
    m_redialTime = 0;
    m_waiting.clear();
    m_gatherings.clear();
    m_followed.clear();
    m_aliases.clear();
    m_positions.clear();
    m_strikes.clear();
}

} // namespace tolbrin
