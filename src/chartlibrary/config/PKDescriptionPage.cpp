/*
 * Edits the author, description and help address of a chart. The initial update fills the three
 * fields from the definition, and each completed field goes through store, which writes it back
 * only if the text differs.
 */
#include "chartlibrary/config/PKDescriptionPage.h"

namespace {
// The names author, desc and helpurl come back in the action map, the filling and the store calls,
// and must be the same in all of them.
constexpr std::string_view descriptionLayout
    = R"table(pagetitle, PKStaticTextFieldWidget, 0, 0, 68, 1, center, "Chart Description"
authorlabel, PKStaticTextFieldWidget, 0, 2, 16, 1, right|middle, "Author"
author, PKTextFieldWidget, 17, 2, 50, 1, limit(50)
desclabel, PKStaticTextFieldWidget, 0, 3.5, 16, 1, right|middle, "Description"
desc, PKTextEditWidget, 17, 3.5, 50, 10, limit(1000)
helpurllabel, PKStaticTextFieldWidget, 0, 14, 16, 1, right|middle, "Help URL"
helpurl, PKTextFieldWidget, 17, 14, 50, 1, limit(100)
)table";
} // namespace

PKDescriptionPage::PKDescriptionPage(PKCustomWidget* parent, ConfiguredChart& chart)
    : PKChartPage(parent, chart, descriptionLayout)
{
}

const PKActionMap& PKDescriptionPage::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "", "initialupdate", actionHandler<&PKDescriptionPage::onInitialUpdate> },
        { "author", "completed", actionHandler<&PKDescriptionPage::onAuthorCompleted> },
        { "desc", "completed", actionHandler<&PKDescriptionPage::onDescriptionCompleted> },
        { "helpurl", "completed", actionHandler<&PKDescriptionPage::onHelpUrlCompleted> },
    };
    static const PKActionMap map { &PKChartPage::actionMap(), entries };
    return map;
}

void PKDescriptionPage::onInitialUpdate(std::string_view)
{
    // One definition serves all three fields. Notices that the refilling raises store nothing, as
    // commitChartChange refuses edits during the initial update.
    const auto definition = chart().definition();
    refillText("author", definition->author());
    refillText("desc", definition->description());
    refillText("helpurl", definition->helpUrl());
}

// Takes the accessors as member pointers, so that the three fields share one way of storing. The
// getter and setter must belong to the same property, or the comparison would be made with another
// text than the one replaced.
void PKDescriptionPage::store(std::string_view field, Getter get, Setter set)
{
    const std::string text = textForName(field);
    commitChartChange([&](PKPanelConfig& definition) {
        // Completing a field without changing it answers false, so the chart is not stored or
        // announced for nothing. After the commit no member is touched, which is why no life()
        // watch is needed here.
        if ((definition.*get)() == text)
            return false;
        (definition.*set)(text);
        return true;
    });
}

void PKDescriptionPage::onAuthorCompleted(std::string_view)
{
    store("author", &PKPanelConfig::author, &PKPanelConfig::setAuthor);
}

void PKDescriptionPage::onDescriptionCompleted(std::string_view)
{
    store("desc", &PKPanelConfig::description, &PKPanelConfig::setDescription);
}

void PKDescriptionPage::onHelpUrlCompleted(std::string_view)
{
    store("helpurl", &PKPanelConfig::helpUrl, &PKPanelConfig::setHelpUrl);
}
