/*
 * Evaluates one command on a document for several ranges, apart from the console that asked. The
 * constructor gathers what run needs: the document by its path, and clones of the ranges, so that
 * a later change of the selection does not reach a running evaluation. run joins the answers in
 * the order of the ranges and posts them as a single message, unless the thread is to quit.
 */
#include "panels/console/PKConsoleThread.h"

#include "athlete/expressions/PKAthleteExpressionParser.h"
#include "core/keys.h"
#include "panels/console/consoleText.h"
#include "widgets/PKMailbox.h"
#include "workout/PKWorkoutExpressionParser.h"

PKConsoleThread::PKConsoleThread(std::shared_ptr<PKMailbox> console, std::string command,
    const PKDocumentBase& document, const std::vector<std::string>& rangeKeys,
    std::vector<std::string> sports)
    : PKThread("consolethread")
    , _console(std::move(console))
    , _command(std::move(command))
    , _document(std::in_place, document.path())
    , _sports(std::move(sports))
{
    // A key that finds no range is left out. With none left, run still posts an empty text, which
    // brings the prompt back.
    for (const std::string& key : rangeKeys) {
        if (const auto range = document.findRange(key))
            _ranges.push_back(range->clone());
    }
}

void PKConsoleThread::run()
{
    std::string text;
    try {
        for (const auto& range : _ranges) {
            if (*_document && !shouldQuit())
                text += answer(*range);
        }
    } catch (const std::exception& error) { // the prompt must come back
        // Answers for earlier ranges stay in front of the error; the ranges after the failing one
        // are skipped.
        text += formatString("Error: %s", error.what());
    }
    // Let go before the post, so that this thread no longer holds the document when the console
    // hears from it.
    _document.reset();
    if (!shouldQuit())
        _console->post(name(), "completed", text);
}

std::string PKConsoleThread::answer(const PKRangeItemBase& range)
{
    PKDocumentBase& document = **_document;
    std::string text;
    std::unique_ptr<PKExpressionParser> parser;
    if (document.documentType() == DocumentKind::athlete)
        parser = std::make_unique<PKAthleteExpressionParser>(this);
    else {
        parser = std::make_unique<PKWorkoutExpressionParser>(this);
        text = range.displayName() + '\n';
    }
    const auto result = parser->evaluate(_command, &document, &range, _sports);
    const std::string& error = parser->errorText();
    // A result counts only if the parser has left no error text beside it.
    if (result && error.empty())
        return text + consoleText(*result, document);
    return text + "Error: " + (error.empty() ? "Unspecified error." : error);
}
