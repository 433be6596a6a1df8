/*
 * Offers one console for two kinds of document: the derived classes differ only in the kind that
 * they hand to the protected constructor, and a command is evaluated only on a document of that
 * kind.
 */
#pragma once

#include "core/keys.h"
#include "core/objects/PKThread.h"
#include "widgets/PKCustomWidget.h"
#include "widgets/PKNativeWidgets.h"

// Prints the value of an expression for each selected range. The prompt returns with the answer.
class PKConsolePanel : public PKCustomWidget {
public:
    ~PKConsolePanel() override;

    PKNativeConsoleWidget* nativeWidget() const { return peerAs<PKNativeConsoleWidget>(); }
    const PKActionMap& actionMap() const override;
    void refresh() override;
    void greet(std::string_view title);

protected:
    PKConsolePanel(PKCustomWidget* parent, std::string_view documentKind);

private:
    void executeCommand(std::string_view);
    void printAndPrompt(std::string_view);

    // A view, not a copy: the characters handed to the constructor must outlive the panel.
    std::string_view _documentKind;
    // Holds the latest evaluation; the next command that starts one replaces it.
    PKRunningThread _evaluation;
};

class PKAthleteConsolePanel : public PKConsolePanel {
public:
    explicit PKAthleteConsolePanel(PKCustomWidget* parent)
        : PKConsolePanel(parent, DocumentKind::athlete)
    {
    }
};

class PKWorkoutConsolePanel : public PKConsolePanel {
public:
    explicit PKWorkoutConsolePanel(PKCustomWidget* parent)
        : PKConsolePanel(parent, DocumentKind::workout)
    {
    }
};
