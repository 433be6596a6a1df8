#pragma once

// Called at start-up: says which widget shows each kind of panel that is no chart.
void registerPanels();
