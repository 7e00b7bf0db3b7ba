#include "client/operators/OperatorMgr.h"

#include "client/tests/BarHost.h"

using testing::HasSubstr;

namespace {

struct Operators : BarHost {
    OperatorMgr& operators = session.GetOperatorMgr();
    std::unique_ptr<TRecordSet> Make(const char* request) { return std::unique_ptr<TRecordSet>(operators.CreateTRecordSet(request, 1)); }
};

TEST_F(Operators, EndWithTheirLastSetAndAreFreedAtTheNextStep) {
    auto first = Make("XYZ,5"), second = Make("XYZ,5");
    const OpId id = first->GetOperator()->GetId();
    EXPECT_EQ(second->GetOperator()->GetId(), id);
    first.reset();
    EXPECT_TRUE(operators.IsOperator(id));
    second.reset();
    EXPECT_FALSE(operators.IsOperator(id));
    EXPECT_EQ(operators.LockOperator(id), nullptr);
    EXPECT_THAT(operators.DescribeOperator(id), HasSubstr("EXPIRED"));
    EXPECT_EQ(session.globals.m_arrOperatorCounts[OP_BAR], 1); // still there
    first = Make("XYZ,5");
    EXPECT_NE(first->GetOperator()->GetId(), id);
    session.Step();
    EXPECT_EQ(session.globals.m_arrOperatorCounts[OP_BAR], 1);
    EXPECT_TRUE(operators.IsOperator(first->GetOperator()->GetId()));
}

TEST_F(Operators, StayForTheirKeepAliveTime) {
    session.parameters[Param::CacheBars] = 1;
    auto bars = Make("XYZ,5");
    const OpId id = bars->GetOperator()->GetId();
    bars.reset();
    session.Step();
    EXPECT_THAT(operators.DescribeOperator(id), HasSubstr("Times out in "));
    bars = Make("XYZ,5");
    EXPECT_EQ(bars->GetOperator()->GetId(), id);
    EXPECT_THAT(operators.DescribeOperator(id), Not(HasSubstr("Times out")));
}

TEST_F(Operators, AreCountedByType) {
    EXPECT_EQ(operators.GetStatsText(), "TR:0, BR:0, BAS:0, DY:0, ESA:0, SS:0, TB:0 *:0 /:0 +:0 -:0\n");
    const auto a = Make("XYZ,5"), b = Make("XYZ / 2,D"), c = Make("XYZ,W");
    EXPECT_EQ(operators.GetStatsText(), "TR:0, BR:1, BAS:0, DY:1, ESA:0, SS:0, TB:3 *:0 /:1 +:0 -:0\n");
    OPERATOR_STATISTICS stats;
    operators.GetStats(stats);
    EXPECT_EQ(stats.nTotal, 8);
    EXPECT_EQ(stats.nTimeBins, 3);
    EXPECT_EQ(stats.nWMQYBar, 1);
    EXPECT_EQ(stats.nOther, 2);
    std::vector<std::string> lines;
    operators.DumpDeletionOrder(lines);
    operators.DumpTypeArrays(lines);
    for (const ServerKey key : {ServerKey(0), ServerKey(12345)})
        operators.DumpOperatorsOfSymbol(key, lines); // all, and one that no symbol has
    EXPECT_THAT(lines, testing::Contains(HasSubstr("XYZ / 2,D")).Times(2));
}

// A symbol that is found may turn out to be one that is already served.
class NamedOperator : public Operator {
public:
    using Operator::Operator;
    SymbolHandle symbol = 0;
    bool Parse(const OpRequest& request) override {
        m_request = request;
        symbol = m_session.GetEASymbol(request.GetSymbol(), nullptr, this);
        return true;
    }
    bool OnSymbolNotif(const char*, SymbolHandle found, uint8_t) override {
        symbol = found;
        return true;
    }
    int Compare(const Operator& other) const override {
        const SymbolHandle theirs = static_cast<const NamedOperator&>(other).symbol;
        return symbol && symbol == theirs ? 0 : Operator::Compare(other);
    }
};

TEST_F(Operators, AreFoundByTheSymbolThatALookupBrought) {
    const OperatorMaker before = FindOperatorMaker(OP_HEADLINES, DataPath::Any);
    const OperatorMakerFor<NamedOperator> maker(OP_HEADLINES);
    const auto request = [&](const char* symbol) {
        OpRequest made(session.serverTime);
        made.SetType(OP_HEADLINES);
        made.SetSymbol(symbol);
        return operators.getOrCreateOperator(made);
    };
    Operator *plain = request("NEW"), *full = request("NYSE:NEW");
    EXPECT_NE(plain, full);
    session.AddSymbol("NYSE:NEW");
    session.AnswerLookup("NEW");
    session.AnswerLookup("NYSE:NEW");
    EXPECT_EQ(request("NYSE:NEW"), plain);
    EXPECT_TRUE(operators.IsOperator(full->GetId())); // its sets go on
    EXPECT_TRUE(operators.DeleteOperator(full));
    EXPECT_EQ(request("NEW"), plain);
    AddOperatorMaker(OP_HEADLINES, DataPath::Any, before);
}

} // namespace
