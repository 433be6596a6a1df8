#include "panels/athletepage/PKAthleteSettingsPage.h"
#include "widgets/grids/PKVirtualGridWidget.h"
#include "widgets/PKGroupBoxWidget.h"

namespace {
std::string deviceText(const PKDevice& device)
{
    return formatString("%s %s (%s)", device.manufacturer, device.model, device.serialNumber);
}
} // namespace

void PKAthleteSettingsPage::prepareDevices()
{
    auto& grid = widgetNamed<PKGridWidget>("devices");
    grid.setHeaderVisible(false);
    grid.addColumn("device", ColumnKind::Text, "DEVICE", 40);
    grid.enableGridButton("griddelete", true);
    grid.setEmptyText("There are no devices associated with this athlete.");
}

void PKAthleteSettingsPage::showDevices(const std::vector<PKDevice>& devices)
{
    auto& grid = widgetNamed<PKGridWidget>("devices");
    PKGridDefaultDataSource& rows = *grid.dataSource();
    const int selected = grid.selectedRow();
    rows.removeAllRows();
    for (const PKDevice& device : devices) {
        const int row
            = rows.addRow(joinStrings("\t", { device.manufacturer, device.model, device.serialNumber }));
        rows.setCellText(row, "device", deviceText(device));
    }
    grid.reloadData();
    if (selected >= rows.rowCount())
        grid.selectRow(0, false);
    widgetNamed<PKGroupBoxWidget>("devicesgroup").setTitle(valueColumn, std::to_string(devices.size()));
}

void PKAthleteSettingsPage::onDeleteDevice(std::string_view tag)
{
    // With one more tab an empty serial number is still a part.
    const std::vector<std::string> parts = splitString(std::string(tag) + '\t', '\t');
    if (parts.size() != 3)
        return;
    const PKDevice device(parts[0], parts[1], parts[2]);
    const OpenedDocument<PKAthleteDocument> owner(_athlete->path()); // the question may outlive the page
    constexpr int deleteButton = 0;
    const int answer = PKApp::current()->alert(formatString("Delete %s?", deviceText(device)),
        "This action will remove the assocation between this athlete and the device. Do you wish to "
        "continue?",
        "Delete|Cancel");
    if (answer != deleteButton || !owner)
        return;
    owner->removeDevice(device);
    owner->setModified(true);
    owner->startUpdateDocument();
}
