// The models that no request uses are private to the class, and tested all the same.
#pragma once
#include "vantriq/include/Vantriq.h"

struct VantriqModels {
    static constexpr auto kND = &CVantriq::ND;
    static constexpr auto kCND = &CVantriq::CND;
    static constexpr auto kCBND = &CVantriq::CBND;
    static constexpr auto kBlackScholes = &CVantriq::BlackScholes;
    static constexpr auto kBlack76 = &CVantriq::Black76;
    static constexpr auto kMerton73 = &CVantriq::Merton73;
    static constexpr auto kGarmanKolhagen = &CVantriq::GarmanKolhagen;
    static constexpr auto kFrench = &CVantriq::French;
    static constexpr auto kGCarry = &CVantriq::GCarry;
    static constexpr auto kPutToCall = &CVantriq::ConvertPutValueToCallValue;
    static constexpr auto kCallToPut = &CVantriq::ConvertCallValueToPutValue;
    static constexpr auto kWhaley = &CVantriq::BAWAmericanApprox;
    static constexpr auto kCriticalCall = &CVantriq::Kc;
    static constexpr auto kCriticalPut = &CVantriq::Kp;
    static constexpr auto kBjerksundStensland = &CVantriq::BSAmericanApprox;
    static constexpr auto kPhi = &CVantriq::phi;
    static constexpr auto kRollGeskeWhaley = &CVantriq::RollGeskeWhaley;
    static constexpr auto kImpliedStock = &CVantriq::ImpliedRollGeskeWhaleyStockPrice;
    static constexpr auto kMiltersenSwartz = &CVantriq::MiltersenSwartz;
};

template <class F, class... A> double Do(F model, A... arguments) { return (CVantriq().*model)(arguments...); }
