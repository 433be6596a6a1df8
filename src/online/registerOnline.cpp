#include "online/registerOnline.h"

#include "core/objects/PKClassRegistry.h"
#include "online/service/PKPostUsageThread.h"
#include "online/sync/PKCobaltMeadowsThread.h"

void registerOnline()
{
    registerClass<PKPostUsageThread>("PKPostUsageThread");
    registerClass<PACobaltMeadowsThread>("PACobaltMeadowsThread");
}
