/*
 * Lists an athlete's devices on the settings page and removes one after asking. A row's tag holds
 * manufacturer, model and serial number, joined by tabs. showDevices() uses it to find the
 * selected device again in the new list, and onDeleteDevice() takes it apart to rebuild the
 * device, so neither depends on row numbers that may have shifted.
 */
#include "core/app/makeAndModel.h"
#include "panels/athletepage/PKAthleteSettingsPage.h"
#include "widgets/grids/PKVirtualGridWidget.h"
#include "widgets/PKGroupBoxWidget.h"

#include <algorithm>

namespace {
std::string deviceText(const PKDevice& device)
{
    return formatString("%s (%s)", makeAndModel(device.manufacturer, device.model), device.serialNumber);
}
} // namespace

void PKAthleteSettingsPage::prepareDevices()
{
    auto& grid = widgetNamed<PKGridWidget>("devices");
    grid.setHeaderVisible(false);
    grid.addColumn("device", ColumnKind::Text, "DEVICE", 40);
    grid.setEmptyText("There are no devices associated with this athlete.");
}

void PKAthleteSettingsPage::showDevices(const std::vector<PKDevice>& devices)
{
    auto& grid = widgetNamed<PKGridWidget>("devices");
    PKGridDefaultDataSource& rows = *grid.dataSource();
    const std::string selected = grid.cellValue(grid.selectedRow(), tagColumn);
    // The fallback when the selected device is gone: with the last of three deleted, min(2, 1)
    // selects row 1, the new last one. The tag has to be read before the rows are removed.
    int selectedRow = std::min(grid.selectedRow(), int(devices.size()) - 1);
    rows.removeAllRows();
    for (const PKDevice& device : devices) {
        const std::string tag = joinStrings("\t", { device.manufacturer, device.model, device.serialNumber });
        const int row = rows.addRow(tag);
        rows.setCellText(row, "device", deviceText(device));
        if (tag == selected) // an import may have put another one above it
            selectedRow = row;
    }
    grid.reloadData();
    grid.selectRow(std::max(selectedRow, 0), false);
    grid.enableGridButton("griddelete", !devices.empty());
    widgetNamed<PKGroupBoxWidget>("devicesgroup").setTitle(valueColumn, std::to_string(devices.size()));
}

void PKAthleteSettingsPage::onDeleteDevice(std::string_view tag)
{
    // With the tab at the end, an empty serial number counts as a part, too.
    const std::vector<std::string> parts = splitString(std::string(tag) + '\t', '\t');
    // An empty tag, or a field with a tab in it, does not give three parts and is ignored.
    if (parts.size() != 3)
        return;
    const PKDevice device(parts[0], parts[1], parts[2]);
    const OpenedDocument<PKAthleteDocument> owner(_athlete->path()); // the question may outlive the page
    constexpr int deleteButton = 0;
    const int answer = PKApp::current()->alert(formatString("Delete %s?", deviceText(device)),
        "This action will remove the association between this athlete and the device. Do you wish to "
        "continue?",
        "Delete|Cancel");
    if (answer != deleteButton || !owner)
        return;
    // Uses only locals from here on, not _athlete, since the page may be gone after the question.
    owner->removeDevice(device);
    owner->setModified(true);
    owner->startUpdateDocument();
}
