#pragma once

#include "chartlibrary/config/PKChartPage.h"

// What the library tells about a chart, and where its help is.
class PKDescriptionPage : public PKChartPage {
public:
    PKDescriptionPage(PKCustomWidget* parent, ConfiguredChart&);
    const PKActionMap& actionMap() const override;

private:
    using Getter = const std::string& (PKPanelConfig::*)() const;
    using Setter = void (PKPanelConfig::*)(std::string_view);
    void store(std::string_view field, Getter, Setter);

    void onInitialUpdate(std::string_view);
    void onAuthorCompleted(std::string_view);
    void onDescriptionCompleted(std::string_view);
    void onHelpUrlCompleted(std::string_view);
};
