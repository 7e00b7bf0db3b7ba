#include "outside/jurik/jurik.h"
#include "platform/core/include/Process.h"

#include <gtest/gtest.h>

struct Jurik : testing::Test {
    void* module = LoadModule(kJurikModule);
    decltype(&JMAUT) jma = reinterpret_cast<decltype(jma)>(FindSymbol(module, "JMAUT"));
    decltype(&VELUT) vel = reinterpret_cast<decltype(vel)>(FindSymbol(module, "VELUT"));
    decltype(&DMXUT) dmx = reinterpret_cast<decltype(dmx)>(FindSymbol(module, "DMXUT"));
    decltype(&RSXUT) rsx = reinterpret_cast<decltype(rsx)>(FindSymbol(module, "RSXUT"));
    int handle = 0, other = 0;
    double out = 0;

    void SetUp() override { ASSERT_TRUE(jma && vel && dmx && rsx); }
    ~Jurik() override { FreeModule(module); }
};

TEST_F(Jurik, OnARampTheAverageLosesItsLagAndTheVelocityIsTheSlope) {
    double velocity = 0, strength = 0;
    int third = 0;
    for (int i = 0; i <= 300; ++i) {
        ASSERT_EQ(jma(i * 0.5, 7, 0, &out, 0, &handle, 0), kJurikOk);
        ASSERT_EQ(vel(i * 0.5, 7, &velocity, 0, &other, 0), kJurikOk);
        ASSERT_EQ(rsx(i * 0.5, 2, &strength, 0, &third, 0), kJurikOk);
    }
    EXPECT_NEAR(out, 150, 1e-9);
    EXPECT_NEAR(velocity, 0.5, 1e-9);
    EXPECT_NEAR(strength, 100, 1e-9);
}

TEST_F(Jurik, AnUpdateReplacesTheLastValue) {
    jma(99, 3, -100, &out, 0, &handle, 0);
    jma(10, 3, -100, &out, 0, &handle, 1);
    jma(77, 3, -100, &out, 0, &handle, 0);
    jma(20, 3, -100, &out, 0, &handle, 1);
    EXPECT_EQ(out, 15);
}

TEST_F(Jurik, DirectionsBeginWithTheSecondBar) {
    double plus = -1, minus = -1;
    dmx(11, 9, 10, &out, &plus, &minus, 2, 0, &handle, 0);
    EXPECT_EQ(std::tuple(out, plus, minus), std::tuple(0.0, 0.0, 0.0));
    dmx(10, 6, 7, &out, &plus, &minus, 2, 0, &handle, 0);
    EXPECT_EQ(std::tuple(out, plus, minus), std::tuple(-75.0, 0.0, 75.0));
}

TEST_F(Jurik, RefusesBadArgumentsAndEndedSeries) {
    EXPECT_EQ(vel(1, 0, &out, 0, &handle, 0), kJurikBadArgument);
    ASSERT_EQ(vel(1, 1, &out, 0, &handle, 0), kJurikOk);
    EXPECT_EQ(vel(NAN, 1, &out, 0, &handle, 0), kJurikBadArgument);
    ASSERT_EQ(vel(4, 1, &out, 0, &handle, 0), kJurikOk);
    EXPECT_EQ(out, 3);
    other = handle;
    EXPECT_EQ(vel(0, 1, &out, 1, &handle, 0), kJurikOk);
    EXPECT_EQ(handle, 0);
    EXPECT_EQ(vel(1, 1, &out, 0, &other, 0), kJurikBadHandle);
}
