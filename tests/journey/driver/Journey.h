#pragma once

#include "journey/driver/Person.h"
#include "support/TestApp.h"

#include <gtest/gtest.h>

#include <list>

// The whole program in a home that it has never seen. A warning of Qt fails the test, and so does "ERROR" in
// the log. It is about noon there, whatever the clock says, so that no story runs into another day.
class Journey : public testing::Test {
protected:
    Journey();
    ~Journey() override;

    // From the start of the program to its exit, which she asks for at the end of her story. Does nothing
    // after a failure.
    void run(const std::function<void(Person&)>& story, const std::vector<std::string>& arguments = {});

    std::string write(const std::string& name, std::string_view bytes) const; // into the home; its path
    void moveToAnotherHome() { _homes.emplace_back(); } // the files of the one before stay
    void expectErrorsInLog(bool areExpected) { _expectsErrors = areExpected; }

private:
    std::list<TestApp::Home> _homes { 1 };
    bool _expectsErrors = false;
};
