#include "online/registerOnline.h"

#include "core/objects/PKClassRegistry.h"
#include "online/service/PKPostUsageThread.h"

void registerOnline()
{
    registerClass<PKPostUsageThread>("PKPostUsageThread");
}
