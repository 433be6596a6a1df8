#pragma once

#include "chartlibrary/exchange/cloudList.h"
#include "core/network/PKEasyWeb.h"
#include "core/objects/PKThread.h"
#include "core/time/PKDateTime.h"

class PKPanelConfig;
class PKSettingsDocument;

// Brings the local copy of the cloud library in step with the chart server, once. What it could not fetch is
// still missing or different at the next run, so it keeps no state and tries nothing twice.
class PKChartExchangeThread : public PKThread {
public:
    PKChartExchangeThread();
    void run() override;

private:
    CloudList requestList();
    void follow(const CloudList&);
    void addChart(const CloudChart&);
    void checkChart(const CloudChart&, const std::string& localPath);
    void removeChart(const std::string& localPath);
    // Null when the file was not written.
    std::unique_ptr<PKPanelConfig> downloadChart(const CloudChart&, const std::string& destination);
    template <class Change> void changeItem(const CloudChart&, std::string_view fileName, Change);
    void countAsNew(const CloudChart&);
    void finish();

    PKSettingsDocument* _settings = nullptr;
    std::unique_ptr<PKEasyWeb> _web;
    std::string _server;
    std::string _folder;
    PKDateTime _stamp; // not set while an empty folder is filled: then nothing is news
    unsigned _added = 0;
    unsigned _removed = 0;
    unsigned _updated = 0;
};
