#include "panels/registerPanels.h"

void registerPanels() { }
