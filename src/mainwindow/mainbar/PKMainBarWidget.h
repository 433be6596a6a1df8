#pragma once

#include "core/documents/OpenedDocument.h"
#include "widgets/PKButtonWidget.h"
#include "widgets/PKCustomWidget.h"

#include <optional>

class PKAthleteDocument;
class PKAthleteInfoWidget;
class PKStaticWidget;

// The strip across the top of a pane. It handles no action: "backbutton", "zeq4button", "splitleft",
// "splitbottom", "splitright", "burgerbutton" and the tiles "ctlbutton", "atlbutton", "tsbbutton" and
// "rampbutton" raise "clicked" for the root widget.
class PKMainBarWidget : public PKCustomWidget {
public:
    explicit PKMainBarWidget(PKCustomWidget* parent);
    ~PKMainBarWidget() override;

    PKAthleteDocument* document() const; // held open; null when there is none
    void setDocument(PKAthleteDocument*, bool showBack); // without an athlete there is no way back
    void releaseDocument(); // the tiles stay until the next setDocument, so that they do not flicker
    void updateAthleteInfo();
    void unhighlightTiles(); // before a dialog covers them: they will not see the pointer leave

    PKButtonWidget& splitLeftButton() const { return _splitLeftButton; }
    PKButtonWidget& splitBottomButton() const { return _splitBottomButton; }
    PKButtonWidget& splitRightButton() const { return _splitRightButton; }
    PKButtonWidget& burgerButton() const { return _burgerButton; }

    void onUpdate(int noticeFlags, const PKObject* hint) override;
    void layoutContent() override;

private:
    PKButtonWidget& makeButton(std::string_view name, std::string_view image, ButtonStyle);

    std::optional<OpenedDocument<PKAthleteDocument>> _document;
    bool _showsBack = false;
    PKButtonWidget& _backButton;
    PKAthleteInfoWidget& _athleteInfo;
    PKStaticWidget& _productButton;
    PKButtonWidget& _burgerButton;
    PKButtonWidget& _splitRightButton;
    PKButtonWidget& _splitBottomButton;
    PKButtonWidget& _splitLeftButton;
};
