#pragma once

#include "core/graphics/PKColor.h"
#include "core/graphics/PKRect.h"
#include "widgets/contents/PKDrawingContext.h"
#include "widgets/PKLifeToken.h"

#include <memory>
#include <vector>

class PKFont;

enum class SizingMode { Fixed = 0, FitToContent = 1 };

struct PKEdges {
    float left = 0;
    float top = 0;
    float right = 0;
    float bottom = 0;
};

// A node of a drawable tree. Its frame is in its parent's coordinates; the first child lies on top: drawn
// last, hit first. A linked content shows its master at another place, with the master's size and look. A
// tree belongs to one thread at a time: chart threads build them, widgets draw them.
class PKContent : public PKObject {
public:
    // The parent owns its children; a content without a parent belongs to whoever holds it.
    explicit PKContent(PKContent* parent = nullptr);
    ~PKContent() override;
    template <class Content, class... Arguments>
    static Content& make(PKContent& parent, Arguments&&... arguments)
    {
        return *new Content(&parent, std::forward<Arguments>(arguments)...); // taken over by the parent
    }

    const PKLifeToken& life() const { return _life; }
    PKContent* parent() const { return _parent; }
    const std::vector<PKContent*>& children() const { return _children; }
    virtual void addChild(PKContent&);
    virtual void removeChild(PKContent&); // without deleting it
    bool moveChildToFront(PKContent&);
    void deleteChildren();
    bool isAncestorOf(const PKContent&) const;
    PKContent* descendantNamed(std::string_view) const;

    virtual void setLinkedMaster(PKContent*);
    PKContent* linkedMaster() const { return _master; }

    PKRect frame() const; // with the master's size
    virtual PKRect displayRect() const { return frame(); } // what to repaint when it changes
    virtual void setFrame(const PKRect&);
    virtual PKRect bounds() const; // what it paints, in the parent's coordinates
    PKRect convertRectToAncestor(const PKContent* ancestor, PKRect) const;
    virtual PKRect pixelAlignedRect(const PKRect&) const;

    virtual void layout();
    virtual void draw(PKDrawingContext&);
    virtual PKContent* hitTest(PKPoint);
    virtual void refresh();
    virtual void updateColors();

    // Kept by the master
    SizingMode sizingMode() const { return master()._sizingMode; }
    void setSizingMode(SizingMode mode) { master()._sizingMode = mode; }
    const PKEdges& insets() const { return master()._insets; }
    virtual void setInsets(const PKEdges&);
    void setDefaultInsets();
    const PKEdges& margins() const { return master()._margins; } // widths of the border lines
    void setMargins(const PKEdges& margins) { master()._margins = margins; }
    bool isVisible() const { return master()._visible; }
    void setVisible(bool visible) { master()._visible = visible; }
    virtual void setFillColor(const PKColor&, bool recursive = false);
    virtual void setFillGradient(const PKColor& start, const PKColor& end, float angle);
    void setStrokeColor(const PKColor& color) { master()._strokeColor = color; }
    virtual void setTextColor(const PKColor&);
    void setTextColorRecursive(const PKColor&);
    void setFontRecursive(const PKFont*);

    // Kept by the content itself; a linked one shows the title and the look of its master
    virtual std::string title() const;
    virtual void setTitle(std::string_view, float angle = 0);
    const PKFont* font() const { return master()._font; }
    virtual void setFont(const PKFont*);
    virtual void setHorizontalAlignment(HorizontalAlignment);
    HorizontalAlignment horizontalAlignment() const { return master()._horizontalAlignment; }
    void setVerticalAlignment(VerticalAlignment alignment) { _verticalAlignment = alignment; }
    void setTextWrap(TextWrap wrap) { _textWrap = wrap; }
    virtual void setHighlighted(bool highlighted) { _highlighted = highlighted; }
    virtual void setSelected(bool selected) { _selected = selected; }
    virtual void setEnabled(bool enabled) { _enabled = enabled; }
    bool isHighlighted() const { return _highlighted; }
    bool isSelected() const { return _selected; }
    bool isEnabled() const { return _enabled; }

    PKRect titleSize(PKSize maximum) const;
    PKRect measureText(PKSize maximum, std::string_view text) const; // of a linked one: the master's title

protected:
    PKContent& master();
    const PKContent& master() const;

    PKRect _layoutRect; // the frame when the last layout began
    std::string _title;
    float _titleAngle = 0;
    HorizontalAlignment _horizontalAlignment = HorizontalAlignment::Left;
    VerticalAlignment _verticalAlignment = VerticalAlignment::Top;
    TextWrap _textWrap = TextWrap::SingleLine;
    PKColor _fillColor { 0, 0, 0, 0 };
    PKColor _gradientEndColor { 0, 0, 0, 0 };
    float _gradientAngle = 0;
    PKColor _strokeColor { 0, 0, 0, 0 };
    PKColor _textColor;

private:
    PKSize titleBox() const; // with its insets

    PKContent* _parent = nullptr;
    PKContent* _master = nullptr;
    std::vector<PKContent*> _children; // owned
    std::vector<PKContent*> _linkedContents;
    PKRect _frame;
    SizingMode _sizingMode = SizingMode::Fixed;
    PKEdges _insets;
    PKEdges _margins;
    const PKFont* _font;
    bool _visible = true;
    bool _highlighted = false;
    bool _selected = false;
    bool _enabled = true;
    PKLifeToken _life;
};
