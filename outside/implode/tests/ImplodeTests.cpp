#include "outside/implode/implode.h"

#include <gtest/gtest.h>

#include <random>

static std::string Hex(std::string_view digits) {
    std::string bytes;
    for (size_t i = 0; i + 1 < digits.size(); i += 3) bytes += char(std::stoi(std::string(digits.substr(i, 2)), nullptr, 16));
    return bytes;
}

TEST(Implode, KnownStreamsBothWays) {
    const std::pair<std::string, std::string> cases[] = {
        {"AIAIAIAIAIAIA", "00 04 82 24 25 8F 80 7F"},
        {std::string(100, 'a'), "00 04 C2 84 05 B5 23 E0 1F"},
        {"", "00 04 01 FF"},
        {"secret", "00 04 E6 94 19 23 A7 0C 5D C0 3F"},
    };
    for (const auto& [text, stream] : cases) {
        std::string out;
        ASSERT_TRUE(ImplodeText(text, out, kImplodeBinary, 1024));
        EXPECT_EQ(out, Hex(stream)) << text;
        ASSERT_TRUE(ExplodeText(Hex(stream), out)) << text;
        EXPECT_EQ(out, text);
    }
}

// Data that reach every length class, distances up to the dictionary's size and the ends of several blocks.
TEST(Implode, AnythingComesBack) {
    std::mt19937 random(7);
    std::string words;
    for (int i = 0; i < 3000; ++i) words += Hex("7C 53 50 4C 49 54 7C") + std::to_string(random() % 900) + " |\r\n";
    std::string noise(9000, 0), runs;
    for (char& c : noise) c = char(random());
    for (int i = 0; i < 400; ++i) runs.append(random() % 1200, char(random()));
    const std::string all[] = {words, noise, runs, words.substr(0, 4096), words.substr(0, 8192 - 516), noise + words + noise, "x"};
    for (const std::string& text : all)
        for (int mode : {kImplodeBinary, kImplodeText})
            for (int dictionary : {1024, 2048, 4096}) {
                std::string stream, back;
                ASSERT_TRUE(ImplodeText(text, stream, mode, dictionary));
                ASSERT_TRUE(ExplodeText(stream, back));
                EXPECT_TRUE(back == text) << text.size() << " bytes, mode " << mode << ", dictionary " << dictionary;
            }
    std::string stream;
    ImplodeText(words, stream, kImplodeText);
    EXPECT_LT(stream.size(), words.size() / 3);
}

TEST(Implode, DamagedStreamsAreRefused) {
    std::string stream, out;
    ASSERT_TRUE(ImplodeText("a price list, a price list, a price list", stream));
    EXPECT_FALSE(ExplodeText(stream.substr(0, stream.size() - 2), out)); // no end
    EXPECT_FALSE(ExplodeText(Hex("00 07 C2 84 05 B5 23 E0 1F"), out));   // no such dictionary
    EXPECT_FALSE(ExplodeText(Hex("02 04 C2 84 05 B5 23 E0 1F"), out));   // no such mode
    EXPECT_FALSE(ExplodeText(Hex("00 04 FF 84 05 B5 23 E0 1F"), out));   // copies from before the first byte
    EXPECT_FALSE(ExplodeText("", out));
    ImplodeText(std::string(100000, 'x'), stream);
    EXPECT_FALSE(ExplodeText(stream, out, 5000));
    EXPECT_LE(out.size(), 5000u);
}

// The reader may hand over one byte at a time.
TEST(Implode, InputInPieces) {
    static std::string_view left;
    static std::string out;
    std::string stream;
    const std::string text = "one byte at a time, one byte at a time";
    ImplodeText(text, stream);
    left = stream;
    const auto read = [](char* buffer, unsigned*, void*) {
        const size_t count = left.copy(buffer, 1);
        left.remove_prefix(count);
        return unsigned(count);
    };
    EXPECT_EQ(Explode(
                  read, [](char* buffer, unsigned* size, void*) { out.append(buffer, *size); }, nullptr),
              0);
    EXPECT_EQ(out, text);
}
