#pragma once

#include "widgets/contents/PKContent.h"
#include "widgets/contents/PKImage.h"

// A picture, scaled into its frame. Lists show one picture in many rows: those borrow it.
class PKImageContent : public PKContent {
public:
    explicit PKImageContent(PKContent* parent = nullptr);

    PKImage* image() const { return _image; }
    void setImage(std::unique_ptr<PKImage>);
    void borrowImage(PKImage*); // it outlives the content
    bool loadNamedImage(std::string_view name, const PKColor& tint);
    bool loadImageFile(std::string_view path);

    void layout() override; // FitToContent takes the picture's size
    void draw(PKDrawingContext&) override;
    PKRect bounds() const override;

private:
    PKImage* ownImage(); // makes one unless it owns one

    std::unique_ptr<PKImage> _ownImage;
    PKImage* _image = nullptr;
};
