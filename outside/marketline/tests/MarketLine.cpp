// What a client makes of a market's answers, also of one that never ends them.
#include "outside/marketline/MarketLine.h"

#include <gtest/gtest.h>

using namespace marketline;

// The market's side is written here; what the line sends goes nowhere.
struct Line {
    std::vector<std::string> heard;
    Wire wire{[this](Wire::Event event, std::span<const uint8_t>) { heard.push_back(event == Wire::Event::Lost ? "lost" : "?"); }};
    MarketLine line{wire, {.lines = 1000, .bytes = 100000}};

    MarketLine::Done Hear() {
        return [this](Answer& answer) { heard.push_back(std::to_string(answer.status) + " " + answer.rows); };
    }
    void Receive(const std::string& text) { line.Receive({reinterpret_cast<const uint8_t*>(text.data()), text.size()}); }
};

TEST(MarketLine, PartsBecomeOneAnswerAndBatchesSeveral) {
    Line test;
    test.line.AskAll("BARS", test.Hear());
    test.line.FollowBatches(
        "BOOK", [](std::string_view row) { return row.ends_with("0"); }, test.Hear());
    test.Receive("1\ta\n2\tx 1\n1\tEND\t0\t1\tkey\n2\tx 0\n2\ty 0\n3\tb\n3\tEND\t0\t0\t0\n2\tEND\t0\t0\t0\n");
    EXPECT_EQ(test.heard, (std::vector<std::string>{"0 x 1\nx 0\n", "0 y 0\n", "0 a\nb\n"}));
}

TEST(MarketLine, AnAnswerWithoutAnEndIsGivenUpWithItsConnection) {
    const std::string longRow = "\t" + std::string(5000, 'x') + "\n";
    const struct {
        const char* name;
        std::string row; // behind the id
        bool parts, book;
    } cases[] = {
        {"many rows", "\t\n", false, false},      {"long rows", longRow, false, false},     {"always a further part", longRow, true, false},
        {"parts without a row", "", true, false}, {"a book's batch", longRow, false, true},
    };
    for (const auto& c : cases) {
        Line test;
        if (c.book)
            test.line.FollowBatches(
                "BOOK", [](std::string_view) { return false; }, test.Hear());
        else
            test.line.AskAll("BARS", test.Hear());
        int sent = 0;
        for (; sent < 2000 && test.heard.empty(); ++sent) {
            const std::string id = std::to_string(c.parts ? sent + 1 : 1);
            test.Receive((c.row.empty() ? "" : id + c.row) + (c.parts ? id + "\tEND\t0\t1\tkey\n" : ""));
        }
        EXPECT_GE(sent, 20) << c.name;
        EXPECT_EQ(test.heard, c.book ? std::vector<std::string>{"lost"} : std::vector<std::string>({"-15 ", "lost"})) << c.name;
    }
}
