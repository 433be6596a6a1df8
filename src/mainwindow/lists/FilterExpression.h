#pragma once

#include "core/objects/PKThread.h"
#include "core/time/PKDate.h"

#include <functional>
#include <unordered_set>

class PKAthleteDocument;

// A filter's text read as a condition over an athlete's workouts. It is one if it has a value for each of
// them and is true for some. To find out may open every one, so a worker does it, and its answer is kept for
// as long as it holds.
class FilterExpression {
public:
    using Paths = std::unordered_set<std::string>;

    // Called on the worker, perhaps after this object has gone, when update has something new to take.
    explicit FilterExpression(std::function<void()> answered);

    // Takes an answer that has come, and asks again where text or workouts are others than it is about.
    void update(const PKAthleteDocument&, std::string_view text);
    void clear();
    // Null until there is an answer for this text; meanwhile it may be about the workouts of before. Empty
    // for a text that is no condition.
    const Paths* paths() const;
    // Whether the text is no condition because a number in it has a decimal comma, as the lists may write it.
    bool hasDecimalComma() const;

private:
    class Worker;
    struct Question {
        std::string text;
        uint64_t contentStamp = 0;
        PKDate day; // a condition may name "today"
        int unitSystem = 0;
        int weekStart = 0;
        bool operator==(const Question&) const = default;
    };
    struct Inquiry {
        Question question;
        // The worker's, until it is answered
        Paths paths;
        bool hasDecimalComma = false;
        std::atomic<bool> isAnswered { false };
    };

    std::function<void()> _answered;
    std::shared_ptr<Inquiry> _answer;
    std::shared_ptr<Inquiry> _running;
    PKRunningThread _worker;
};
