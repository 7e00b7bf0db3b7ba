// Hears of every headline message that the session gets. Whoever brings a source of news makes these; the library itself makes none.
#pragma once

class HeadlineSet;
class OpHeadlines;

struct IHeadlineSetSink {
    virtual void OnChange(HeadlineSet* set, const void* message, int size) = 0;

protected:
    ~IHeadlineSetSink() = default;
};

class HeadlineSet {
public:
    explicit HeadlineSet(OpHeadlines& source); // attaches itself; made with new, since the operator deletes those that outlast it
    ~HeadlineSet();
    HeadlineSet(const HeadlineSet&) = delete;
    HeadlineSet& operator=(const HeadlineSet&) = delete;

    void SetSink(IHeadlineSetSink* sink) { m_sink = sink; }
    bool SkDataChange(const void* message, int size);
    void OperatorGone() { m_operator = nullptr; }

private:
    OpHeadlines* m_operator;
    IHeadlineSetSink* m_sink = nullptr;
};
