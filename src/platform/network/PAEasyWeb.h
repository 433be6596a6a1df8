/*
 * Sends requests over the app's network thread, limiting how long a server may stay silent.
 */
#pragma once

#include "core/network/PKEasyWeb.h"

#include <chrono>

class PAEasyWeb : public PKEasyWeb {
public:
    void setLongestSilence(std::chrono::milliseconds silence) { _longestSilence = silence; }

protected:
    Answer exchange(const Request&) override;

private:
    std::chrono::milliseconds _longestSilence = std::chrono::seconds(30);
};
