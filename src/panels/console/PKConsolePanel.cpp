/*
 * Runs typed expressions against the document of the surrounding chart pane and prints the
 * answers. executeCommand hands the work to a PKConsoleThread, which posts its text to the panel's
 * mailbox; the action map leads that message to printAndPrompt, so that the prompt returns
 * together with the answer. A path that starts no thread has to ask for the prompt itself.
 */
#include "panels/console/PKConsolePanel.h"

#include "charts/PKChartPane.h"
#include "panels/console/PKConsoleThread.h"
#include "widgets/interfaceColors.h"

PKConsolePanel::PKConsolePanel(PKCustomWidget* parent, std::string_view documentKind)
    : PKCustomWidget("PANativeConsoleWidget", parent)
    , _documentKind(documentKind)
{
    PKConsolePanel::refresh();
}

PKConsolePanel::~PKConsolePanel()
{
    deletePeer();
}

const PKActionMap& PKConsolePanel::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "", "command", actionHandler<&PKConsolePanel::executeCommand> },
        { "consolethread", "completed", actionHandler<&PKConsolePanel::printAndPrompt> },
    };
    static const PKActionMap map { &PKCustomWidget::actionMap(), entries };
    return map;
}

void PKConsolePanel::refresh()
{
    PKCustomWidget::refresh();
    if (auto* peer = nativeWidget()) {
        peer->setBackgroundColor(PKApp::current()->paletteColor(InterfaceColor::view));
        peer->setTextColor(PKApp::current()->paletteColor(InterfaceColor::text));
    }
}

void PKConsolePanel::greet(std::string_view title)
{
    // A title without a line end gets one, so that the prompt starts on a line of its own: "Ready"
    // becomes "Ready\n", while "Ready\n" stays as it is.
    printAndPrompt(std::string(title) + (title.ends_with('\n') ? "" : "\n"));
}

void PKConsolePanel::printAndPrompt(std::string_view text)
{
    if (auto* peer = nativeWidget()) {
        peer->appendText(text);
        peer->showPrompt();
    }
}

void PKConsolePanel::executeCommand(std::string_view typed)
{
    std::string command(typed);
    PKApp::current()->trimLeft(command);
    PKApp::current()->trimRight(command);
    // Comes before the document is looked up, so it works without a pane or a document, too.
    if (command == "clear") {
        nativeWidget()->clear();
        return printAndPrompt({});
    }
    const PKChartPane* const pane = PKChartPane::of(*this);
    const PKDocumentBase* const document = pane ? pane->document() : nullptr;
    if (command.empty() || !document || document->documentType() != _documentKind)
        return printAndPrompt({});

    // Only an athlete's expressions get the selected sports; a workout's thread receives an empty
    // list.
    auto thread
        = std::make_unique<PKConsoleThread>(mailbox(), std::move(command), *document, pane->selectedRanges(),
            _documentKind == DocumentKind::athlete ? pane->selectedSportTypes() : std::vector<std::string>());
    _evaluation.reset(thread.release());
    _evaluation->start();
}
