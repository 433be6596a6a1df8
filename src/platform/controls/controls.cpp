/*
 * Enters the native peer classes in the class registry, each under a text equal to its class name.
 * A class is thereby tied to its text in one place, and whoever asks for a peer needs the text and
 * not the header. registerControls has to run before the first peer is asked for by name.
 */
#include "platform/controls/controls.h"

#include "core/objects/PKClassRegistry.h"
#include "platform/controls/entries/PANativeColorPickerWidget.h"
#include "platform/controls/entries/PANativeComboWidget.h"
#include "platform/controls/entries/PANativeDateTimeWidget.h"
#include "platform/controls/entries/PANativePullDownWidget.h"
#include "platform/controls/entries/PANativeSliderWidget.h"
#include "platform/controls/entries/PANativeTextEditWidget.h"
#include "platform/controls/entries/PANativeTextFieldWidget.h"
#include "platform/controls/entries/PANativeTokenFieldWidget.h"
#include "platform/controls/grids/PANativeGridWidget.h"
#include "platform/controls/menus/PANativeMenubarWidget.h"
#include "platform/controls/menus/PANativePopupMenu.h"
#include "platform/controls/PANativeButtonWidget.h"
#include "platform/controls/PANativeConsoleWidget.h"
#include "platform/controls/PANativeCustomScrollWidget.h"
#include "platform/controls/PANativeCustomWidget.h"
#include "platform/controls/PANativeDialogWidget.h"
#include "platform/controls/PANativeImageWidget.h"
#include "platform/controls/PANativeProgressWidget.h"
#include "platform/controls/PANativeRootWidget.h"
#include "platform/controls/PANativeWebWidget.h"

// A new peer needs its header above and a line here. The text is a plain literal that does not
// follow when a class is renamed: the lookup goes by the text, so it has to change together with
// the places that ask for it. Windows such as PAListWindow or PAColorWindow are not entered, since
// their peers create them directly in makeWindow.
void registerControls()
{
    registerClass<PANativeCustomWidget>("PANativeCustomWidget");
    registerClass<PANativeBusyWidget>("PANativeBusyWidget");
    registerClass<PANativeSegmentedWidget>("PANativeSegmentedWidget");
    registerClass<PANativeStaticTextFieldWidget>("PANativeStaticTextFieldWidget");
    registerClass<PANativeSplitButtonWidget>("PANativeSplitButtonWidget");
    registerClass<PANativeCustomScrollWidget>("PANativeCustomScrollWidget");
    // Derives from PANativeCustomWidget but has an entry of its own, so asking for the base by
    // name does not give a pane with a document.
    registerClass<PANativeRootWidget>("PANativeRootWidget");
    // The modal and the modeless dialog are separate classes with separate names, so the choice
    // between them is made by the name that is asked for.
    registerClass<PANativeModalDialogWidget>("PANativeModalDialogWidget");
    registerClass<PANativeModelessDialogWidget>("PANativeModelessDialogWidget");
    registerClass<PANativeImageWidget>("PANativeImageWidget");
    registerClass<PANativeButtonWidget>("PANativeButtonWidget");
    registerClass<PANativeColorPickerWidget>("PANativeColorPickerWidget");
    registerClass<PANativeComboWidget>("PANativeComboWidget");
    registerClass<PANativePullDownWidget>("PANativePullDownWidget");
    registerClass<PANativeGridWidget>("PANativeGridWidget");
    registerClass<PANativeDateTimeWidget>("PANativeDateTimeWidget");
    registerClass<PANativeConsoleWidget>("PANativeConsoleWidget");
    registerClass<PANativeProgressWidget>("PANativeProgressWidget");
    registerClass<PANativeMenubarWidget>("PANativeMenubarWidget");
    registerClass<PANativeWebWidget>("PANativeWebWidget");
    registerClass<PANativePopupMenu>("PANativePopupMenu");
    registerClass<PANativeTextFieldWidget>("PANativeTextFieldWidget");
    // A class of its own beside PANativeTextFieldWidget, so an entry for secure text is also
    // chosen by name and not by a setting made later.
    registerClass<PANativeSecureTextWidget>("PANativeSecureTextWidget");
    registerClass<PANativeTextEditWidget>("PANativeTextEditWidget");
    registerClass<PANativeTokenFieldWidget>("PANativeTokenFieldWidget");
    registerClass<PANativeSliderWidget>("PANativeSliderWidget");
}
