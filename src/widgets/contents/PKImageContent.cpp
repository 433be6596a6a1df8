/*
 * Holds a picture as owner or borrower and paints it inside the insets. Layout and draw read
 * _image; _ownImage is set only when the content must also delete the picture. Loading goes
 * through ownImage(), so it does not overwrite a borrowed picture.
 */
#include "widgets/contents/PKImageContent.h"

#include "core/objects/PKClassRegistry.h"

PKImageContent::PKImageContent(PKContent* parent)
    : PKContent(parent)
{
    ownImage();
}

PKImage* PKImageContent::ownImage()
{
    if (!_ownImage)
        _ownImage = createByName<PKImage>("PAImage");
    return _image = _ownImage.get();
}

void PKImageContent::setImage(std::unique_ptr<PKImage> image)
{
    _ownImage = std::move(image);
    _image = _ownImage.get();
}

void PKImageContent::borrowImage(PKImage* image)
{
    // Deletes the owned picture, so that one must not be passed in here.
    _ownImage.reset();
    _image = image;
}

bool PKImageContent::loadNamedImage(std::string_view name, const PKColor& tint)
{
    PKImage* const image = ownImage();
    return image && image->loadNamedImage(name, tint);
}

bool PKImageContent::loadImageFile(std::string_view path)
{
    PKImage* const image = ownImage();
    // False as well when no image object could be made.
    return image && image->load(path);
}

void PKImageContent::layout()
{
    if (_image && sizingMode() == SizingMode::FitToContent)
        setFrame(PKRect(frame().origin(), { _image->width(), _image->height() }));
}

void PKImageContent::draw(PKDrawingContext& context)
{
    if (!_image || !isVisible())
        return;
    const PKRect area = frame();
    const PKEdges& inset = insets();
    context.drawImage(*_image, area.x + inset.left, area.y + inset.top, area.width - inset.left - inset.right,
        area.height - inset.top - inset.bottom);
}

PKRect PKImageContent::bounds() const
{
    if (linkedMaster())
        return linkedMaster()->bounds();
    const PKRect place = frame();
    // Starts from the whole frame, because the picture is scaled to it; the base class would count
    // only title and children.
    PKRect area({}, place.size());
    for (const PKContent* child : children())
        area.unionWith(child->bounds());
    area.x += place.x;
    area.y += place.y;
    return area;
}
