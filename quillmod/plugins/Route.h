// Whom a plug-in asks for the series that it wraps.
#pragma once

enum class Route {
    Manager, // the first plug-in that serves the symbol, else its feed
    Feed     // for a symbol that would come back to the plug-in that asks
};

constexpr Route RouteOf(bool comesBack) { return comesBack ? Route::Feed : Route::Manager; }
