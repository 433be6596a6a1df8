/*
 * Tests whether bytes load as a picture by trying them on a temporary image.
 */
#include "widgets/contents/PKImage.h"

#include "core/objects/PKClassRegistry.h"

bool isPicture(std::string_view file)
{
    const auto image = createByName<PKImage>("PAImage");
    return image && image->loadBytes(file);
}
