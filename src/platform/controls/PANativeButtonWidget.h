/*
 * Declares a push, check or radio button in two halves: a Qt window that receives events, and a
 * peer that keeps what the button shows and paints it. The peer creates the window in
 * makeWindow(), and the window calls back through its peer pointer. Text, colours and the like are
 * kept in the peer and can be read without a window, whereas image() and setImage() need one.
 */
#pragma once

#include "platform/controls/PANativePeer.h"
#include "platform/drawing/PAImage.h"
#include "widgets/contents/PKDrawingContext.h"

#include <QAbstractButton>

#include <array>

class PANativeButtonWidget;

// Keeps no looks of its own: painting goes to the peer and mouse events to the peer's owner, and
// both are left out when the peer pointer is empty.
class PAButtonWindow : public QAbstractButton {
public:
    PAButtonWindow(PANativeButtonWidget&, QWidget* parent);

protected:
    void paintEvent(QPaintEvent*) override;
    void enterEvent(QEnterEvent*) override;
    void leaveEvent(QEvent*) override;
    void hideEvent(QHideEvent*) override;
    void keyPressEvent(QKeyEvent*) override;
    void mousePressEvent(QMouseEvent*) override;
    void mouseReleaseEvent(QMouseEvent*) override;
    void mouseMoveEvent(QMouseEvent*) override;
    void mouseDoubleClickEvent(QMouseEvent*) override;

private:
    PAPeerPointer<PANativeButtonWidget> _peer;
    bool _isPressedBefore = false; // since the mouse came
};

// Draws itself in the colours of its state. Pictures are masks, tinted like the text.
class PANativeButtonWidget : public PANativePeer<PKNativeButtonWidget, PAButtonWindow> {
public:
    void setSize(const PKRect& frame) override { place(frame); }
    void applyTheme() override;

    bool setImage(std::string_view name) override;
    // Gives the image in the normal text colour. It may be an unloaded one, since only a missing
    // window gives null.
    const PKImage* image() const override { return control() ? &_images[0] : nullptr; }
    void setImageSize(PKSize) override;
    PKSize imageSize() const override { return _imageSize; }
    void setFont(const PKFont*) override;
    const PKFont* font() const override { return _font; }
    void setText(std::string_view) override;
    std::string text() const override { return _text; }
    void setButtonStyle(ButtonStyle) override;
    ButtonStyle buttonStyle() const override { return _style; }
    void setChecked(bool) override;
    bool isChecked() const override { return _checked; }
    void setBadge(std::string_view) override;
    std::string badge() const override { return _badge; }
    void setBorderEdges(int) override;
    // The colour setters only store. A repaint has to be asked for, and a picture takes its new
    // tint from applyTheme() or setImage().
    void setTextColor(const PKColor& color) override { _colors[Normal] = color; }
    void setPressedTextColor(const PKColor& color) override { _colors[Pressed] = color; }
    void setDisabledTextColor(const PKColor& color) override { _colors[Disabled] = color; }
    void setHoverTextColor(const PKColor& color) override { _colors[Hovered] = color; }
    void setBackgroundColor(const PKColor& color) override { _colors[Background] = color; }
    void setPressedBackgroundColor(const PKColor& color) override { _colors[PressedBackground] = color; }

    void paint(PKDrawingContext&, QPainter&) const;

protected:
    PAButtonWindow* makeWindow(QWidget& parent) override;
    HeightRule heightRule() const override { return HeightRule::StandardForZero; }

private:
    // The states come first because they index both _colors and _images. Background shares the
    // value 4 with stateCount, so there are 4 images but 6 colours; a new state belongs before
    // stateCount.
    enum Color { Normal, Pressed, Disabled, Hovered, stateCount, Background = stateCount, PressedBackground };

    Color state() const;
    bool tintImages();
    void update();
    PKRect imageRect(const PKRect& area) const;
    void paintMark(PKDrawingContext&, QPainter&, const PKRect& area) const;
    void paintBadge(PKDrawingContext&, const PKRect& area) const;

    std::array<PKColor, PressedBackground + 1> _colors;
    // Empty when no image is set or the last one failed to load.
    std::string _imageName;
    std::array<PAImage, stateCount> _images;
    bool _isPicture = false; // its image came before any title, and hides that
    // The unlimited size fits the image into the button, keeping its proportions.
    PKSize _imageSize = unlimitedSize;
    // Not owned: the font has to outlive its use here.
    const PKFont* _font = nullptr;
    std::string _text;
    std::string _badge;
    ButtonStyle _style = ButtonStyle::Push;
    int _borderEdges = BorderEdge::all;
    bool _checked = false;
};
