/*
 * Computes nothing: the metrics stay as they were handed in.
 */
#include "athlete/PKAthleteDocument.h"

void PKAthleteDocument::computePowerMetrics(PKThread*, Metrics&) { }
