// The settings with which the charting program runs both libraries. Hosts in tests take the same, or they would try another program.
#pragma once

class CGlobals;
class Quillmod;

void SetChartingDefaults(CGlobals& globals);                           // before the user's preferences are read
void ConfigureDataManager(Quillmod& manager, const CGlobals& globals); // before it starts; servers and account are the host's affair
