#include "mainwindow/import/PKGarminPage.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "core/app/makeAndModel.h"
#include "core/app/PKNotices.h"
#include "core/documents/saveChanged.h"
#include "import/intake/PKCopyFilesThread.h"
#include "mainwindow/import/athleteChoice.h"
#include "mainwindow/root/PKRootWidget.h"
#include "widgets/dialogs/PKDialogFrameBase.h"
#include "widgets/entries/PKPullDownWidget.h"

#include <algorithm>

namespace {
constexpr std::string_view deviceLayout = R"(instructions, PKStaticWidget, 5, 1, 60, 3, left, ""
athlete, PKPullDownWidget, 20, 4.5, 30, 1, , ""
remember, PKButtonWidget, 10, 6, 55, 1, check, "Always choose this athlete and don't ask again for this device"
cancel, PKButtonWidget, 22.5, 8.5, 10, 1.5, , "Cancel"
close, PKButtonWidget, 37.5, 8.5, 10, 1.5, , "Import"
)";

void assignDevice(PKAthleteDocument& athlete, const PKDevice& device)
{
    athlete.editFields([&](PKAthleteFields& fields) {
        if (std::ranges::none_of(
                fields.devices, [&](const PKDevice& hers) { return hers.compareObjects(device); }))
            fields.devices.push_back(device);
    });
    // Saves at once: the library learns from her save whose device it is, and is asked right after this page.
    // What could not be saved goes to a save in the background, which tells the user and tries again.
    if (std::string error; !athlete.saveDocumentNow(error))
        saveChanged(athlete);
    PKApp::current()->sendStringNotification(Notice::documentChanged, athlete.path());
}
} // namespace

PKGarminPage::PKGarminPage(PKCustomWidget* parent, const PKDevice& device)
    : PKDialogPageBase(parent, deviceLayout)
    , _device(device)
{
}

const PKActionMap& PKGarminPage::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "", "initialupdate", actionHandler<&PKGarminPage::fillPage> },
    };
    static const PKActionMap map { &PKDialogPageBase::actionMap(), entries };
    return map;
}

void PKGarminPage::fillPage(std::string_view)
{
    setTextForName("instructions",
        formatString("A %s with unit ID %s is attached to your computer. Please choose the athlete for this "
                     "device and then click Import to automatically import new files.",
            makeAndModel(_device.manufacturer, _device.model), _device.serialNumber));
    fillAthletePullDown(*this);
    dynamic_cast<PKPullDownWidget&>(*childNamed("athlete")).selectValue(lastChosenAthlete());
    // Proposes to remember the device: only then is it known what was copied from it, so that deleted rides
    // stay away. But one that takes training levels would get hers unasked.
    const bool isSurelyHers = PKApp::current()->homeDocument()->athleteCount() == 1;
    dynamic_cast<PKButtonWidget&>(*childNamed("remember"))
        .nativeWidget()
        ->setChecked(isSurelyHers && !_device.supportsLevels());
}

bool PKGarminPage::validate()
{
    _valid = PKDialogPageBase::validate() && PKApp::current()->homeDocument()->athleteCount() > 0;
    return _valid;
}

std::string PKGarminPage::run(
    std::string_view activityFolder, const PKDevice& device, std::string_view extension)
{
    if (!requireAthletes())
        return "cancel";
    PKApp& app = *PKApp::current();
    std::string result;
    std::string uniqueName
        = app.homeDocument()->findAthleteByDevice(device.manufacturer, device.model, device.serialNumber);
    bool remembers = false;
    if (uniqueName.empty() && app.rootWidget()) {
        PKModalDialog dialog(formatString("Import from %s Device", device.manufacturer), app.rootWidget());
        const auto& page = dialog.make<PKGarminPage>("page", device);
        result = dialog.runModal();
        if (result == "close") {
            uniqueName = page.textForName("athlete");
            remembers = page.isCheckedForName("remember");
        }
    }
    if (uniqueName.empty())
        return result;
    const auto athlete = openChosenAthlete(uniqueName);
    if (!athlete)
        return result;
    if (remembers)
        assignDevice(*athlete, device);
    rememberChosenAthlete(uniqueName);
    // A watch answers one question after the other. So the copy waits until the device has been recognised:
    // the window would have to wait for the list of its rides.
    app.callLater([=, &app, folder = std::string(activityFolder), extension = std::string(extension)] {
        app.queueThread(std::make_unique<PKCopyFilesThread>(uniqueName, device, folder, extension));
    });
    return result;
}
