#pragma once

#include "widgets/entries/PKEntryWidget.h"

// Removes ESC, which begins markup, from texts of files or of the service: in a text edit it could lock text,
// or tag it as somebody else's.
std::string withoutEscapes(std::string text);

// Several lines of text, with styles and tagged ranges.
class PKTextEditWidget : public PKEntryWidget {
public:
    explicit PKTextEditWidget(PKCustomWidget* parent);

    PKNativeTextEditWidget* nativeWidget() const { return peerAs<PKNativeTextEditWidget>(); }
    std::string text() const override; // without markup
    void setText(std::string_view markup) override;
    void appendMarkup(std::string_view);
    std::vector<PKTextSegment> segments() const;
    void makeReadOnly();
    void moveCaret(int position);
    PKSize contentSize() const; // what the text needs at the present width
    void refresh() override;
};
