// The settings of one wave count, and the rows of its two pages.
#pragma once
#include "ravolt/studies/SettingRows.h"

#include <array>

struct WaveSettings {
    struct Pen {
        COLORREF color;
        int width, style;
        bool operator==(const Pen&) const = default;
    };
    struct Ratio {
        bool enabled = false;
        double percent = 0;
        bool operator==(const Ratio&) const = default;
    };

    int pageChecks[4] = {1, 2, 3, 4}; // each of the four stored blocks begins with its number
    int waveSize = 20;
    bool hidden = false;
    int reserved = 0;
    double screensLeft = 0, screensRight = 0;
    int highField = kHighField, lowField = kLowField;
    bool alternate = true, drawZigZag = true, drawPatterns = true, drawProjections = false;
    bool filter = true;
    double tolerance = 8;
    bool mark = true;
    double markLimit = 5;
    COLORREF markColor = study::kGreen;
    bool showActual = true, showTable = false;
    int levelsPerSwing = 6;
    double nearness = 500;
    int hotZoneBars = 2;
    std::array<Ratio, 20> ratios = {{{false, 23},
                                     {true, 38.2},
                                     {true, 50},
                                     {true, 61.8},
                                     {true, 78.6},
                                     {true, 100},
                                     {true, 127.2},
                                     {true, 161.8},
                                     {false, 205.8},
                                     {false, 223.6},
                                     {false, 261.8},
                                     {false, 333}}};

    Pen laterals{RGB(127, 0, 0), 1, PS_SOLID}, legs{RGB(127, 127, 0), 1, PS_DOT}, zigZag{RGB(0, 0, 127), 2, PS_SOLID};
    Pen topping{study::kRed, 1, PS_DASH}, bottoming{RGB(0, 128, 0), 1, PS_DASH}, projectedLegs{RGB(192, 192, 192), 1, PS_DOT};
    COLORREF toppingBox = RGB(224, 224, 160), bottomingBox = RGB(160, 224, 224); // behind the labels; automatic: none
    bool hideLegsNearEdge = true;
    int edgeBars = 10;
    bool projectionLabels = true, zigZagLabels = true, reserveSpace = false;
    double reservePercent = 3;
    bool operator==(const WaveSettings&) const = default;
};

SettingTable WaveSettingTable();
