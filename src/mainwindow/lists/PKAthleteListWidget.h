#pragma once

#include "mainwindow/lists/PKExplorerListWidget.h"

class PKAthleteCacheItem;
class PKHomeDocument;

// The athletes of the library, by last name. The filter is a part of a name, or a tag.
class PKAthleteListWidget : public PKExplorerListWidget {
public:
    static constexpr std::string_view allAthletes = "All Athletes";

    explicit PKAthleteListWidget(PKCustomWidget* parent);

    void setFilter(const PKHomeDocument&, std::string_view text); // relists
    bool matchesFilter(const PKAthleteCacheItem&) const;
    void clearList() override;

private:
    bool hasDocument() const override { return _home; }
    Items listItems() override;
    void updateControls() override;

    const PKHomeDocument* _home = nullptr;
    std::string _filter;
};
