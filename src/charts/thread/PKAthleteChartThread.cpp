#include "charts/thread/PKAthleteChartThread.h"

#include "athlete/expressions/PKAthleteExpressionParser.h"

std::unique_ptr<PKExpressionParser> PKAthleteChartThread::createParser()
{
    return std::make_unique<PKAthleteExpressionParser>(this);
}
