// A bar listener that writes down what it hears.
#pragma once
#include "platform/core/include/MsgWnd.h"
#include "quillmod/include/IBarSet.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

struct BarLog : IBarListener {
    explicit BarLog(std::vector<std::string>& log, std::string name = "") : log(log), name(std::move(name)) {}
    void OnBackFill(IBarSet* set) override { Add("fill " + std::to_string(set->GetCount())); }
    void OnBackFillComplete(IBarSet*) override { Add("complete"); }
    void OnCIDApplied(IBarSet*) override { Add("corrected"); }
    void OnCIDPending(IBarSet*) override { Add("pending"); }
    void OnBarUpdate(IBarSet*, IBar* bar) override { Add("update " + std::to_string(bar->GetStartTime())); }
    void OnBarError(IBarSet*, int code) override { Add("error " + std::to_string(code)); }
    void OnBeforeShrink(IBarSet* set) override { Add("before " + std::to_string(set->GetCount())); }
    void OnAfterShrink(IBarSet* set) override { Add("after " + std::to_string(set->GetCount())); }
    void Add(const std::string& what) {
        log.push_back(name + what);
        if (then) then();
    }
    std::vector<std::string>& log;
    std::string name;
    std::function<void()> then;
};
