/*
 * Defines the panels other than charts, mostly as a class name with a default title, and ties a
 * definition to the widget that shows it. Each kind passes itself to a template base, which copies
 * it by its own type, so that code holding a base pointer can clone it. The web page adds state of
 * its own and therefore also comparing, encoding and decoding.
 */
#pragma once

#include "core/documents/PKPanelConfig.h"

class PKImage;

// Implements clone() for a kind of definition.
template <class Kind, class Base = PKPanelConfig> class PKPanelKind : public Base {
public:
    std::unique_ptr<PKPanelConfig> clone() const override
    {
        // The cast holds only if Kind is the class that passed itself to this template. A class
        // derived further from a Kind would be copied as that Kind and lose its own members; final
        // rules that out for the kinds below.
        return std::make_unique<Kind>(static_cast<const Kind&>(*this));
    }
};

// The panels that are no charts. Files know them by these class names; their widgets live in src/panels.

class PKSensorDataPanelConfig final : public PKPanelKind<PKSensorDataPanelConfig> {
public:
    std::string defaultName() const override { return "Sensor Data"; }
};

class PKMapPanelConfig final : public PKPanelKind<PKMapPanelConfig> {
public:
    std::string defaultName() const override { return "Map"; }
};

class PKAthleteConsolePanelConfig final : public PKPanelKind<PKAthleteConsolePanelConfig> {
public:
    std::string defaultName() const override { return "Athlete Console"; }
};

class PKWorkoutConsolePanelConfig final : public PKPanelKind<PKWorkoutConsolePanelConfig> {
public:
    std::string defaultName() const override { return "Workout Console"; }
};

class PKAthleteSettingsPanelConfig final : public PKPanelKind<PKAthleteSettingsPanelConfig> {
public:
    std::string defaultName() const override { return "Athlete Details"; }
};

class PKWorkoutSettingsPanelConfig final : public PKPanelKind<PKWorkoutSettingsPanelConfig> {
public:
    std::string defaultName() const override { return "Workout Details"; }
};

class PKDashboardConfig final : public PKPanelKind<PKDashboardConfig> {
public:
    bool isDashboard() const override { return true; }
    std::string defaultName() const override { return "Dashboard"; }
};

class PKDashboard5Config final : public PKPanelKind<PKDashboard5Config> {
public:
    bool isDashboard() const override { return true; }
    std::string defaultName() const override { return "Dashboard5"; }
};

class PKCalendar5Config final : public PKPanelKind<PKCalendar5Config> {
public:
    std::string defaultName() const override { return "Calendar5"; }
};

// A page of the web. Its address outlasts a reset.
class PKDocumentPanelConfig final : public PKPanelKind<PKDocumentPanelConfig> {
public:
    std::string defaultName() const override { return "Web Page"; }
    std::string typeKey() const override { return "documentmain"; }
    // A new member of this class has to be added to these three by hand; clone() copies it through
    // the copy constructor.
    bool compareObjects(const PKObject& other) const override;
    void encode(PKEncoder&) const override;
    bool decode(std::string_view bytes) override;

    const std::string& url() const { return _url; }
    void setUrl(std::string_view url) { _url = url; }

private:
    std::string _url;
};

// Null for a definition without one.
std::unique_ptr<PKImage> previewImage(const PKPanelConfig&);

// Registers a panel that is made from its parent alone.
template <class Config, class Panel> void registerPanel()
{
    // The return type is spelled out because a deduced one would drop the reference and return a
    // copy of the panel.
    registerPanelCreator<Config>([](auto& parent, const PKPanelConfig& definition) -> PKCustomWidget& {
        auto& panel = parent.template make<Panel>("panel");
        panel.setPanelConfig(&definition);
        return panel;
    });
}
