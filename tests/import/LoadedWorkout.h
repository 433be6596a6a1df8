#pragma once

#include "core/encoding/PKReader.h"
#include "core/text/formatString.h"
#include "import/registerImport.h"
#include "support/valuesOf.h"

#include <gtest/gtest.h>

// A workout read from the bytes of a file of some type.
struct LoadedWorkout {
    PKWorkoutDocument document;
    std::string error;
    bool succeeded;

    LoadedWorkout(const std::string& bytes, std::string_view type)
    {
        registerImport();
        PKMemoryReader reader(bytes, "ride." + std::string(type));
        succeeded = document.loadDocument(reader, type, error);
    }
    std::vector<double> channel(std::string_view name) const { return valuesOf(document, name); }
};
