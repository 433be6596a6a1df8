#pragma once

#include "athlete/document/PKAthleteDocument.h"
#include "core/documents/OpenedDocument.h"
#include "panels/calendar/PKCalendar5Content.h"

#include <optional>

class PKMailbox;

// The weeks from her first workout, or a month ago if none is past, to a month after today or her last
// workout.
std::unique_ptr<PKCalendar5Content> buildCalendar(PKAthleteDocument&,
    const std::vector<std::string>& sportTypes, const PKDate& today, uint32_t weekStart, PKThread* = nullptr);

// Posts "completed" with its identifier, unless it was asked to quit.
class PKCalendar5Thread final : public PKThread {
public:
    PKCalendar5Thread(std::shared_ptr<PKMailbox> panel, const PKAthleteDocument&,
        std::vector<std::string> sportTypes, uint32_t weekStart);
    void run() override;
    std::unique_ptr<PKCalendar5Content> takeContent(); // waits for the body to return

private:
    std::shared_ptr<PKMailbox> _panel;
    std::optional<OpenedDocument<PKAthleteDocument>> _document;
    std::vector<std::string> _sportTypes;
    uint32_t _weekStart;
    std::unique_ptr<PKCalendar5Content> _content;
};
