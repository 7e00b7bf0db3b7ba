#pragma once

void ShowAbout();
