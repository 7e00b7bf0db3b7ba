#include "quillmod/tables/TagFile.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

class Recorder : public CXHtmlParserT<Recorder> {
public:
    explicit Recorder(std::string_view text, std::string_view last = "") : CXHtmlParserT(text), last(last) {}
    void OnStartTag(std::string_view name, const TagAttributes& attributes, bool&) {
        std::string event = "<" + std::string(name);
        for (const std::string_view each : attributes) event += "|" + std::string(each);
        events.push_back(event);
    }
    void OnEndTag(std::string_view name, bool& go) {
        events.push_back("/" + std::string(name));
        go = name != last;
    }
    void OnText(std::string_view text, bool&) { events.emplace_back(text); }
    void OnScript(std::string_view text, bool&) { events.push_back("script:" + std::string(text)); }
    std::string_view last;
    std::vector<std::string> events;
};

template <class... Events> void Expect(std::string_view text, const Events&... events) {
    Recorder recorder(text);
    EXPECT_TRUE(recorder.Parse()) << text;
    EXPECT_THAT(recorder.events, ElementsAre(events...)) << text;
}

TEST(TagFile, HandsOverTagsAttributesAndTexts) {
    Expect("<a x=\"1 > 2\" y=3 z>", "<a|x|1 > 2|y|3|z|");
    Expect("<q id=5/>", "<q|id|5/");
    Expect("<q id = '5' />  ", "<q|id|5");
    Expect("<q/>", "<q/");
    Expect("< q ></ q >", "<q", "/q");
    Expect("<!-- <q id=1> --><b>", "<!--", "<b");
    Expect("<!-- ---> <q> --><b>", "<!--", "<b");
    Expect("<script> <q id=1> </script>", "<script", "script: <q id=1> ", "/script");
    Expect("<a>  x y\n</a>", "<a", "x y\n", "/a");
    Expect("<q\nid=\"1\">", "<q\nid=\"1\"");
    Expect("");
}

TEST(TagFile, ATornTextFailsUnlessTheParserHadEnough) {
    for (const char* text : {"<", "<a", "<a x", "<a x=", "<a x=\"1>", "<a>text", "<a></a>\n", "<!-- ->", "<script> <b>", "</", "<>"})
        EXPECT_FALSE(Recorder(text).Parse()) << text;
    Recorder enough("<a></a>\n", "a");
    EXPECT_TRUE(enough.Parse());
}

TEST(TagFile, TablesAreWalkedAsOneLine) {
    const char* const file = "<?xml?>\r\n  <a>\n# remark\n\n<!-- x -->\n 1 </a>\n";
    EXPECT_EQ(JoinTagLines(file, TagLines::All), "<?xml?>  <a># remark<!-- x --> 1 </a>");
    EXPECT_EQ(JoinTagLines(file, TagLines::Plain), "  <a># remark 1 </a>");
    EXPECT_EQ(JoinTagLines(file, TagLines::Trimmed), "<a>1 </a>");
}

} // namespace
