#include "platform/controls/controls.h"

#include "core/PKClassRegistry.h"
#include "platform/controls/PANativeCustomScrollWidget.h"
#include "platform/controls/PANativeCustomWidget.h"
#include "platform/controls/PANativeDialogWidget.h"
#include "platform/controls/PANativeImageWidget.h"
#include "platform/controls/PANativeRootWidget.h"

void registerControls()
{
    registerClass<PANativeCustomWidget>("PANativeCustomWidget");
    registerClass<PANativeBusyWidget>("PANativeBusyWidget");
    registerClass<PANativeSegmentedWidget>("PANativeSegmentedWidget");
    registerClass<PANativeStaticTextFieldWidget>("PANativeStaticTextFieldWidget");
    registerClass<PANativeSplitButtonWidget>("PANativeSplitButtonWidget");
    registerClass<PANativeCustomScrollWidget>("PANativeCustomScrollWidget");
    registerClass<PANativeRootWidget>("PANativeRootWidget");
    registerClass<PANativeModalDialogWidget>("PANativeModalDialogWidget");
    registerClass<PANativeModelessDialogWidget>("PANativeModelessDialogWidget");
    registerClass<PANativeImageWidget>("PANativeImageWidget");
}
