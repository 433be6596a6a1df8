#pragma once

#include "core/documents/OpenedDocument.h"
#include "core/documents/PKRangeItemBase.h"

class PKMailbox;

// Evaluates a command for each range. This may take long: a first look at an athlete's samples opens every
// workout. Posts ("consolethread", "completed", what to print).
class PKConsoleThread : public PKThread {
public:
    PKConsoleThread(std::shared_ptr<PKMailbox> console, std::string command, const PKDocumentBase&,
        const std::vector<std::string>& rangeKeys, std::vector<std::string> sports);

    void run() override;

private:
    std::string answer(const PKRangeItemBase&);

    std::shared_ptr<PKMailbox> _console;
    std::string _command;
    std::optional<OpenedDocument<PKDocumentBase>> _document;
    std::vector<std::unique_ptr<PKRangeItemBase>> _ranges;
    std::vector<std::string> _sports;
};
