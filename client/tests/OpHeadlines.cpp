#include "client/operators/lists/OpHeadlines.h"

#include "client/operators/OperatorMgr.h"
#include "client/tests/BarHost.h"

namespace {

struct Headlines : BarHost, IHeadlineSetSink {
    OperatorMgr& operators = session.GetOperatorMgr();
    std::string heard;

    OpHeadlines& Request(const char* symbol) {
        OpRequest request(session.serverTime);
        request.SetType(OP_HEADLINES);
        request.SetSymbol(symbol);
        return dynamic_cast<OpHeadlines&>(*operators.getOrCreateOperator(request));
    }
    void OnChange(HeadlineSet* set, const void* message, int size) override {
        heard.append(static_cast<const char*>(message), size_t(size));
        if (heard.size() == 1) delete set;
    }
};

TEST_F(Headlines, ReachTheSetsOfEverySymbol) {
    OpHeadlines &xyz = Request("XYZ"), &ibm = Request("IBM");
    EXPECT_EQ(&Request("XYZ"), &xyz);
    ASSERT_NE(&ibm, &xyz);
    for (OpHeadlines* source : {&xyz, &xyz, &ibm}) (new HeadlineSet(*source))->SetSink(this); // the operators delete those that are left
    EXPECT_TRUE(operators.DeliverHeadlineMsg("a", 1));
    EXPECT_TRUE(operators.DeliverHeadlineMsg("b", 1));
    EXPECT_EQ(heard, "aaabb");
}

} // namespace
