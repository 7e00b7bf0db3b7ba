// Makes the test's suite folder one in which the suite is installed, with the tables that fit the sample market.
#pragma once

void InstallSampleSuite();
