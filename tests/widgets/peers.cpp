/*
 * Registers the recording peers once, before the first test of the program runs.
 */
#include "support/RecordingPeers.h"

#include <gtest/gtest.h>

namespace {
struct Peers : testing::Environment {
    void SetUp() override { registerRecordingPeers(); }
};
const auto* const peers = testing::AddGlobalTestEnvironment(new Peers);
} // namespace
