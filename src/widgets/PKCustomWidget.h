#pragma once

#include "widgets/contents/PKContent.h"
#include "widgets/PKWidgetBase.h"

#include <vector>

class PKPanelConfig;
class PKRangeItemBase;

// Draws itself: owns child widgets and a root content, lays both out, and routes the mouse to contents.
class PKCustomWidget : public PKWidgetBase {
public:
    PKCustomWidget(std::string_view peerClass, PKCustomWidget* parent);
    ~PKCustomWidget() override;

    const PKActionMap& actionMap() const override;
    // Makes a child that lives as long as this widget or until it is deleted.
    template <class Widget, class... Arguments> Widget& make(std::string_view name, Arguments&&... arguments)
    {
        auto widget = std::make_unique<Widget>(this, std::forward<Arguments>(arguments)...);
        widget->setName(name);
        Widget& made = *widget;
        adopt(std::move(widget));
        return made;
    }
    void addChild(PKWidgetBase&) override; // takes it over
    void removeChild(PKWidgetBase&) override;
    const std::vector<PKWidgetBase*>& children() const { return _children; }
    PKWidgetBase* childNamed(std::string_view) const override;
    PKWidgetBase* descendantNamed(std::string_view) const override;
    void deleteChild(PKWidgetBase&);
    void deleteChildren();

    PKContent* rootContent() const { return _rootContent.get(); }
    void setRootContent(std::unique_ptr<PKContent>);
    void clearContent() override;
    void invalidateContent(const PKContent*);

    // Does nothing on a hidden widget, which lays itself out when it is shown.
    virtual void relayout(bool force = false);
    virtual void layoutContent();
    virtual void layoutChildren();
    bool isInLayout() const { return _layoutDepth > 0; }

    void setFrame(const PKRect&) override;
    void setVisible(bool) override;
    void refresh() override;
    void setBusy(bool) override;
    void commitPending() override;
    void windowResized(PKSize) override;
    void paint(PKDrawingContext&) override;
    void paintBackground(PKDrawingContext&) override;
    virtual void drawContent(PKDrawingContext&);
    virtual void drawBackground(PKDrawingContext&) { }
    bool mouseDown(PKPoint, unsigned modifiers) override;
    bool mouseDoubleClick(PKPoint, unsigned modifiers) override;
    bool mouseUp(PKPoint, unsigned modifiers) override;
    bool mouseEnter(PKPoint) override;
    bool mouseMove(PKPoint) override;
    bool mouseExit() override;
    void onUpdate(int noticeFlags, const PKObject* hint) override;

    virtual void highlightContent(PKContent&);
    virtual void unhighlightContent(PKContent&);
    virtual void contentMouseDown(PKPoint, unsigned /*modifiers*/, PKContent&) { }
    virtual void contentDoubleClick(PKPoint, unsigned /*modifiers*/, PKContent&) { }
    virtual void contentClicked(PKContent&) { }

    // The splitter tells its parent
    virtual void splitterMoved(float /*position*/) { }
    virtual void splitterDragBegan() { }
    virtual void splitterDragEnded() { }
    virtual void splitterDoubleClicked() { }

    // Charts
    virtual void zoomIn(const PKRangeItemBase&) { }
    virtual void zoomOut() { }
    virtual void zoomReset() { }

    // A private copy of the definition that the widget shows.
    const PKPanelConfig* panelConfig() const { return _panelConfig.get(); }
    void setPanelConfig(const PKPanelConfig*);

protected:
    // Null once the content is deleted: contents come and go while the pointer rests on them.
    PKContent* hoverContent() const { return _hoverContent.get(); }
    void layoutForImage() override;
    virtual void layoutPasses(); // one layoutContent, or several where it changes the bounds

    PKRect _lastBounds;
    int _layoutDepth = 0;
    bool _needsLayout = true;

private:
    void adopt(std::unique_ptr<PKWidgetBase>);
    void layoutWhatWaits();
    void redraw(std::string_view);
    void hover(PKContent*);
    template <class Operation> void forEachChild(Operation);

    bool _isPlacingChildren = false;
    std::vector<PKWidgetBase*> _children; // owned
    std::vector<std::unique_ptr<PKWidgetBase>> _windowless; // made as children, but without a window
    std::unique_ptr<PKContent> _rootContent;
    PKWeakPointer<PKContent> _hoverContent;
    PKWeakPointer<PKContent> _pressedContent;
    std::unique_ptr<PKPanelConfig> _panelConfig;
};

// A canvas larger than its window. Size, frame and bounds are the visible part; contentSize is the canvas.
class PKCustomScrollingWidget : public PKCustomWidget {
public:
    explicit PKCustomScrollingWidget(PKCustomWidget* parent);
    void drawBackground(PKDrawingContext&) override;
    void setContentSize(PKSize);
    PKSize contentSize() const;
    void setBackgroundColor(const PKColor& color) { _backgroundColor = color; }

protected:
    void layoutPasses() override;
    void layoutUntilSettled();

private:
    PKColor _backgroundColor { 0, 0, 0, 0 };
};
