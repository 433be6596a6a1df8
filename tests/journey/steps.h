#pragma once

#include "journey/driver/Person.h"

class PKGraphWidget;
class PKPlotContent;

// What she does on every road.

void setsUpLibrary(Person&); // through the wizard: Ann Smith, whose threshold is 250 W
void waitsForBackgroundJobs(Person&);
void imports(Person&, const std::string& path); // for the only athlete
void goesToAthletes(Person&); // from the workouts of one
void opensTab(Person&, const std::string& title); // and waits until it is drawn
void opensTabMenu(Person&, const std::string& title);
void looksAtEveryTab(Person&);

// For the program's thread
std::vector<std::string> tabTitles();
PKGraphWidget* drawnChart(); // of the selected tab; null while it is being built
PKPlotContent* drawnPlot(const std::string& seriesTitle); // in that chart or dashboard
FoundSpot spotInChart(double x); // halfway up
