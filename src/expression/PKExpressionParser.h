#pragma once

#include "core/text/formatString.h"
#include "core/time/PKDateTime.h"
#include "expression/PKTokenizer.h"
#include "expression/values.h"

#include <functional>
#include <map>
#include <memory>
#include <span>

class ChannelBuilder;
class PKAthleteDocumentBase;
class PKDocumentBase;
class PKRangeItemBase;
class PKThread;
class PKWorkoutDocumentBase;

// Evaluates the expression language while it reads: every rule answers a value at once, there is no tree.
// The workout and the athlete parser derive from it and answer the names of their documents.
//
// One thread uses a parser at a time. Its "@" variables live as long as it does.
class PKExpressionParser : public PKTokenizer {
public:
    using Value = PKExpressionValue;

    // Limits for expressions from other people's charts: none may take the machine.
    static constexpr unsigned maximumNesting = 200;
    static constexpr uint32_t maximumElements = 10'000'000;
    static constexpr double maximumBytes = 256 << 20; // of one result's texts or links
    static constexpr std::string_view decimalComma = "Decimals have a point, not a comma."; // an error text

    explicit PKExpressionParser(std::string_view xChannel, PKThread* = nullptr);
    virtual ~PKExpressionParser();
    PKExpressionParser(const PKExpressionParser&) = delete;
    PKExpressionParser& operator=(const PKExpressionParser&) = delete;

    // A new parser of the same class, with the same x channel and thread.
    virtual std::unique_ptr<PKExpressionParser> clone() const;

    // Null or a text in errorText means failure. There is no text after a request to quit, and where a
    // document has nothing that a function could work with.
    virtual Value evaluate(std::string_view text, PKDocumentBase*, const PKRangeItemBase*,
        const std::vector<std::string>& selection = {});
    // Only the units: "y" and "x" stay empty, nothing is computed.
    virtual Value evaluateUnits(std::string_view text, PKDocumentBase*, const PKRangeItemBase*,
        const std::vector<std::string>& selection = {});
    // The same, but text may be left over.
    virtual Value evaluateUnitsUnchecked(std::string_view text, PKDocumentBase*, const PKRangeItemBase*,
        const std::vector<std::string>& selection = {});

    // The range of the symbol x, which a chart sets to its axis.
    void setXRange(double minimum, double maximum)
    {
        _xMin = minimum;
        _xMax = maximum;
    }
    virtual PKDateTime rangeStartDateTime() const { return _rangeStart; }
    virtual PKDateTime rangeEndDateTime() const { return _rangeEnd; }
    void setRangeDateTimes(const PKDateTime& start, const PKDateTime& end)
    {
        _rangeStart = start;
        _rangeEnd = end;
    }

    // What handlers read of the evaluation.
    PKThread* thread() const { return _thread; }
    bool shouldQuit() const;
    PKDocumentBase* document() const { return _document; }
    PKWorkoutDocumentBase* workoutDocument() const; // null when the document is none
    PKAthleteDocumentBase* athleteDocument() const; // the document, or the parent of a workout
    const PKRangeItemBase* rangeItem() const { return _rangeItem; }
    const std::vector<std::string>& selection() const { return _selection; } // sports; empty selects all
    bool isSelected(std::string_view sport) const;
    bool unitsOnly() const { return _unitsOnly; }
    // False inside the first argument of tl and ewma, whose values stand for the whole history.
    bool wantsLinks() const { return !_wholeRangeDepth; }

    // Lines two values up: "y1", "y2" of one length, with "x", "x'" and "link" where there are any. A single
    // number repeats, series join on x. Documents override it for series of different steps.
    virtual Value mergeDataFrames(const PKDataFrame& left, const PKDataFrame& right);
    // Handlers call this in the place of merging where only units are asked for. "if" does not: a branch
    // without data fits all others.
    void foreseeMerging(const PKDataFrame& left, const PKDataFrame& right);
    // What merging will complain of once there are values. No error yet: the units of the result are known.
    const std::string& mergingError() const { return _mergingError; }

    // --- Handlers -------------------------------------------------------------------------------------
    // A handler borrows its arguments, changes neither them nor their vectors, and answers a new value, or
    // null, usually with the reason through fail(). An omitted argument is an empty "y". In units-only mode
    // it answers the units channels as ever, with "y" and "x" empty. Vectors that go on unchanged are shared,
    // not copied. Loops run over PKVector::values(), never over valueAt, and long ones poll shouldQuit, after
    // which the answer is null. Its row in the table of builtins.h says the rest.

    // Sets the error text; "return fail(...)" ends a handler.
    template <class... Values> std::nullptr_t fail(std::string_view format, const Values&... values)
    {
        _errorText = formatString(format, values...);
        return nullptr;
    }
    bool hasFailed() const { return !_errorText.empty(); }
    // Fails when a result would be larger than any series has reason to be.
    [[nodiscard]] bool allowsElements(double count);
    [[nodiscard]] bool allowsTexts(double count, double characters); // of all of them together
    // The same for so many of a vector's elements, which may be long texts.
    [[nodiscard]] bool allowsRepeating(const PKVector&, double count);
    // Fails when a value lacks "y" or "unitsy".
    [[nodiscard]] bool requireSeries(const PKDataFrame&);

    // The frame of most one-argument handlers: "y" and "unitsy" must be there, "unitsy", "x" and "unitsx" go
    // on. The computation sees numbers only; texts become missing numbers. Null after any error.
    Value transformSeries(const PKDataFrame& series, const std::function<PKVector(const PKVector&)>& compute);
    // The same, number by number; missing numbers stay missing, and the previous value follows.
    Value mapNumbers(const PKDataFrame& series, double (*function)(double));
    template <double (*function)(double)> Value elementwise(const PKDataFrame& series)
    {
        return mapNumbers(series, function);
    }
    // The frame of most two-argument handlers: merges, computes "y", carries "x", "unitsx" and "link". The
    // caller adds "unitsy".
    Value combineSeries(const PKDataFrame& left, const PKDataFrame& right,
        PKVector (*compute)(const PKVector&, const PKVector&));
    // Gives the result the "x" and "unitsx" of the series when it has both.
    void carryX(const PKDataFrame& series, PKDataFrame& result) const;

    // Operators (unaryOperators.cpp, arithmetic.cpp, comparison.cpp, conditionals.cpp)
    Value add(const PKDataFrame& left, const PKDataFrame& right);
    Value subtract(const PKDataFrame& left, const PKDataFrame& right);
    Value multiply(const PKDataFrame& left, const PKDataFrame& right);
    Value divide(const PKDataFrame& left, const PKDataFrame& right);
    Value power(const PKDataFrame& base, const PKDataFrame& exponent);
    Value equalTo(const PKDataFrame& left, const PKDataFrame& right);
    Value notEqualTo(const PKDataFrame& left, const PKDataFrame& right);
    Value lessThan(const PKDataFrame& left, const PKDataFrame& right);
    Value lessOrEqual(const PKDataFrame& left, const PKDataFrame& right);
    Value greaterThan(const PKDataFrame& left, const PKDataFrame& right);
    Value greaterOrEqual(const PKDataFrame& left, const PKDataFrame& right);
    Value logicaland(const PKDataFrame& left, const PKDataFrame& right);
    Value logicalor(const PKDataFrame& left, const PKDataFrame& right);
    Value isIn(const PKDataFrame& values, const PKDataFrame& list);
    Value unaryPlus(const PKDataFrame&);
    Value unaryMinus(const PKDataFrame&);
    Value logicalNot(const PKDataFrame&);
    Value ifThen(const PKDataFrame& condition, const PKDataFrame& thenValue);
    Value ifThenElse(
        const PKDataFrame& condition, const PKDataFrame& thenValue, const PKDataFrame& elseValue);

    // Element by element (elementwise.cpp). Their plain members are functions of a number, bound in the
    // table.
    Value abs(const PKDataFrame&);
    Value round(const PKDataFrame& series, const PKDataFrame& precision);
    Value sign(const PKDataFrame&);
    Value sqrt(const PKDataFrame&);
    Value atan2(const PKDataFrame& ordinate, const PKDataFrame& abscissa);
    Value log(const PKDataFrame& series, const PKDataFrame& base);
    Value ln(const PKDataFrame&);
    Value log10(const PKDataFrame&);
    Value li(const PKDataFrame& series, const PKDataFrame& positions); // interpolation.cpp

    // Calendar (calendar.cpp)
    Value day(const PKDataFrame&);
    Value dayofweek(const PKDataFrame&);
    Value month(const PKDataFrame&);
    Value year(const PKDataFrame&);
    Value week(const PKDataFrame&);
    Value weekval(const PKDataFrame&);
    Value monthval(const PKDataFrame&);
    Value yearval(const PKDataFrame&);
    Value formatdate(const PKDataFrame& dates, const PKDataFrame& pattern);
    Value date(const PKDataFrame& periods);
    Value date(const PKDataFrame& year, const PKDataFrame& month, const PKDataFrame& day);
    Value startofweek(const PKDataFrame&);
    Value startofmonth(const PKDataFrame&);
    Value startofyear(const PKDataFrame&);

    // Units and links (unitsAndLinks.cpp)
    Value english(const PKDataFrame&);
    Value metric(const PKDataFrame&);
    Value from(const PKDataFrame&);
    Value to(const PKDataFrame&);
    Value filename(const PKDataFrame&);
    Value displayname(const PKDataFrame&);

    // From here on the handlers live in src/metrics, one source file a family.

    // Aggregates; the two-argument ones group by keys or select by number
    Value avg(const PKDataFrame& series);
    Value avg(const PKDataFrame& series, const PKDataFrame& keys);
    Value count(const PKDataFrame& series);
    Value count(const PKDataFrame& series, const PKDataFrame& keys);
    Value sum(const PKDataFrame& series);
    Value sum(const PKDataFrame& series, const PKDataFrame& keys);
    Value max(const PKDataFrame& series);
    Value max(const PKDataFrame& series, const PKDataFrame& keys);
    Value min(const PKDataFrame& series);
    Value min(const PKDataFrame& series, const PKDataFrame& keys);
    Value length(const PKDataFrame& series);
    Value stddev(const PKDataFrame& series);
    Value pstddev(const PKDataFrame& series);
    Value variance(const PKDataFrame& series);
    Value pvariance(const PKDataFrame& series);
    Value first(const PKDataFrame& series, const PKDataFrame& number); // also "limit"
    Value last(const PKDataFrame& series, const PKDataFrame& number);
    Value greatest(const PKDataFrame& series, const PKDataFrame& number);
    Value least(const PKDataFrame& series, const PKDataFrame& number);
    Value unique(const PKDataFrame& series);
    Value string(const PKDataFrame& series);

    // Mean-maximal values
    Value meanmax(const PKDataFrame& series);
    Value meanmax(const PKDataFrame& series, const PKDataFrame& durations);
    Value meanmaxgaps(const PKDataFrame& series);
    Value meanmaxgaps(const PKDataFrame& series, const PKDataFrame& durations);
    Value meanmaxfrom(const PKDataFrame& series, const PKDataFrame& durations);
    Value meanmaxto(const PKDataFrame& series, const PKDataFrame& durations);

    // Power-duration model of a mean-maximal curve. With a window of days they only answer units here; the
    // athlete parser computes the values.
    Value pmax(const PKDataFrame& curve);
    Value pmax(const PKDataFrame& curve, const PKDataFrame& window);
    Value pmaxe(const PKDataFrame& curve);
    Value frc(const PKDataFrame& curve);
    Value frc(const PKDataFrame& curve, const PKDataFrame& window);
    Value frce(const PKDataFrame& curve);
    Value tau1(const PKDataFrame& curve);
    Value tau1e(const PKDataFrame& curve);
    Value ftp(const PKDataFrame& curve);
    Value ftp(const PKDataFrame& curve, const PKDataFrame& window);
    Value ftpe(const PKDataFrame& curve);
    Value tau2(const PKDataFrame& curve);
    Value tau2e(const PKDataFrame& curve);
    Value dmax(const PKDataFrame& curve);
    Value dmaxe(const PKDataFrame& curve);
    Value s(const PKDataFrame& curve);
    Value se(const PKDataFrame& curve);
    Value sumsqr(const PKDataFrame& curve);
    Value tte(const PKDataFrame& curve);
    Value tte(const PKDataFrame& curve, const PKDataFrame& window);
    Value phenotype(const PKDataFrame& curve);
    Value vo2max(const PKDataFrame& curve);
    Value vo2max(const PKDataFrame& curve, const PKDataFrame& window);
    Value fibertype(const PKDataFrame& curve);
    Value fibertype(const PKDataFrame& curve, const PKDataFrame& window);
    Value pdcurve(const PKDataFrame& curve);
    Value pdcurve(const PKDataFrame& standard, const PKDataFrame& gender);
    Value frccurve(const PKDataFrame& curve);
    Value ftpcurve(const PKDataFrame& curve);
    Value pdprofile(const PKDataFrame& curve);

    // Training targets
    Value targetname(const PKDataFrame& codes);
    Value targetduration(const PKDataFrame& codes, const PKDataFrame& curve);
    Value targetpower(const PKDataFrame& codes, const PKDataFrame& curve);

    // Training load
    Value tl(const PKDataFrame& stress, const PKDataFrame& constant);
    Value ewma(const PKDataFrame& series, const PKDataFrame& constant);

    // Training levels
    Value levelfrom(const PKDataFrame& scheme, const PKDataFrame& levels);
    Value levelfrom(const PKDataFrame& scheme, const PKDataFrame& levels, const PKDataFrame& dates);
    Value levelto(const PKDataFrame& scheme, const PKDataFrame& levels);
    Value levelto(const PKDataFrame& scheme, const PKDataFrame& levels, const PKDataFrame& dates);
    Value levelname(const PKDataFrame& scheme, const PKDataFrame& levels);
    Value levelcount(const PKDataFrame& schemes);
    Value bin(const PKDataFrame& series, const PKDataFrame& binsOrScheme);

    // Series
    Value cumsum(const PKDataFrame& series);
    Value nozero(const PKDataFrame& series);
    Value noinvalid(const PKDataFrame& series);
    Value isvalid(const PKDataFrame& series);
    Value rev(const PKDataFrame& series);
    Value shift(const PKDataFrame& series, const PKDataFrame& samples);
    Value sort(const PKDataFrame& series);
    Value sortd(const PKDataFrame& series);
    Value sortx(const PKDataFrame& series);
    Value sortxd(const PKDataFrame& series);
    Value xx(const PKDataFrame& series);
    Value yx(const PKDataFrame& series);

    // Linear regression
    Value slr(const PKDataFrame& series);
    Value slrb(const PKDataFrame& series);
    Value slrm(const PKDataFrame& series);
    Value slrrsq(const PKDataFrame& series);

    // Smoothing and resampling
    Value delta(const PKDataFrame& series);
    Value filter(const PKDataFrame& series, const PKDataFrame& kernel, const PKDataFrame& sides);
    Value gaussian(const PKDataFrame& sigma, const PKDataFrame& width);
    Value isef(const PKDataFrame& smoothness, const PKDataFrame& width);
    Value recordingrate(const PKDataFrame& series);
    Value resample(const PKDataFrame& series, const PKDataFrame& step);

    // Intervals
    Value findintervals(const PKDataFrame& series);

    // Pairs, tags and ranges
    Value cross(const PKDataFrame& first, const PKDataFrame& second); // also "(first, second)"
    Value has(const PKDataFrame& texts, const PKDataFrame& searched);
    Value hastag(const PKDataFrame& tag);
    Value range(const PKDataFrame& starts, const PKDataFrame& ends);
    Value range(const PKDataFrame& starts, const PKDataFrame& ends, const PKDataFrame& names);

protected:
    struct Call {
        std::string name; // as written
        std::vector<Value> arguments;
        std::string source; // the whole call, from its name to the closing parenthesis
    };

    // The grammar, for documents to answer their own names and functions first. Each starts at the current
    // token and leaves the one after it current.
    virtual Value evaluateStatements();
    virtual Value evaluateUnaryOperator();
    virtual Value evaluateSymbol(std::string_view name);
    // Receives the source text of each argument.
    virtual Value evaluateFunctionCall(std::vector<std::string>& argumentTexts);
    virtual Value evaluateBuiltinFunction(std::string_view name, std::span<const Value> arguments);

    // The two halves of evaluateFunctionCall for everything but the special forms.
    using SpecialForm = Value (PKExpressionParser::*)(std::vector<std::string>& argumentTexts);
    static SpecialForm specialForm(std::string_view name); // null for a plain function
    std::optional<Call> readCall(std::vector<std::string>& argumentTexts);

    // What documents share in answering their own names (symbols.cpp). Turns stored values into those that
    // the document shows, or only into units when no more is asked for.
    Value displayValue(std::string_view variable, const PKVector& stored) const;
    // "gender", "age" on a day, the constants of the load and the ends of the range; null, without an error,
    // for other names.
    Value athleteAttribute(std::string_view name, const PKDate&) const;

    // Computes a symbol at its first use, then answers copies that share it: a channel that an expression
    // names several times is cut and converted once. For symbols without side effects.
    Value symbolOnce(std::string_view name, const std::function<Value()>& compute);
    // A whole channel, of which the ranges of workoutrange take their parts: reads it at its first use in the
    // outermost evaluation.
    const PKDataFrame& wholeChannel(std::string_view name, const std::function<PKDataFrame()>& read);

    // The source is the text that gave the value.
    virtual Value assign(std::string_view name, const PKDataFrame& value, const std::string& source);
    // Assignments that give the variables of an expression their values over other dates.
    virtual std::string assignmentsForDates(const std::string& /*expression*/) const { return {}; }

    void advance();
    Value parseBinary(int minimumPrecedence);
    Value parsePrimary();

    PKThread* _thread = nullptr;
    PKDocumentBase* _document = nullptr;
    const PKRangeItemBase* _rangeItem = nullptr;
    std::vector<std::string> _selection;
    std::optional<PKToken> _currentToken;
    bool _unitsOnly = false;
    std::string _mergingError;
    std::string _xChannel;
    double _xMin = missingValue;
    double _xMax = missingValue;
    int _wholeRangeDepth = 0;
    std::vector<PKVector> _indexStack; // the symbol n
    std::vector<PKVector> _repeatStack; // the symbol r
    struct Variable {
        PKDataFrame value;
        std::string source;
    };
    std::map<std::string, Variable, std::less<>> _variables;
    PKDateTime _rangeStart;
    PKDateTime _rangeEnd;

private:
    struct IndexDefaults;
    class Nesting;

    Value run(std::string_view text, PKDocumentBase*, const PKRangeItemBase*,
        const std::vector<std::string>& selection, bool unitsOnly, bool checkEnd);
    bool currentIs(TokenKind) const;
    // Of the bracket that ends the current token, also a function's.
    int bracketPosition() const { return int(_position) - 1; }
    Value applyOperator(std::string_view text, const PKDataFrame& left, const PKDataFrame& right);
    Value parseParentheses();
    Value parseBraces();
    Value parseIndexing(Value);
    Value parseList(TokenKind close, const IndexDefaults*);
    [[nodiscard]] bool parseRange(
        const PKDataFrame& start, TokenKind close, const IndexDefaults*, ChannelBuilder& y);
    [[nodiscard]] bool appendRange(double from, double to, double step, ChannelBuilder& y);
    [[nodiscard]] bool parseRepetition(const PKDataFrame& repeated, ChannelBuilder& y);
    [[nodiscard]] bool appendElement(const PKVector* elementY, const PKVector* elementX, const IndexDefaults*,
        ChannelBuilder& y, ChannelBuilder& x);
    Value parseOverWholeRange();
    Value xGrid() const;

    // Whether the comma after this text is a decimal one, as in "power*0,95": nobody adds 0, or multiplies by
    // it.
    bool isShareOf(std::string_view text) const;
    struct SubExpression;
    class RangeResults;
    Value evaluateAthleteRange(std::vector<std::string>& argumentTexts);
    Value evaluateWorkoutRange(std::vector<std::string>& argumentTexts);
    Value evaluateRepeat(std::vector<std::string>& argumentTexts);
    Value readBounds(
        std::string_view form, std::string_view boundKind, std::vector<std::string>& argumentTexts);
    std::unique_ptr<PKExpressionParser> makeSubParser(bool athlete) const;
    std::optional<SubExpression> readSubExpression(
        bool athlete, PKDocumentBase*, const PKRangeItemBase*, std::vector<std::string>& argumentTexts);
    Value joinRanges(RangeResults&, SubExpression&);

    unsigned _nesting = 0;
    PKVector _indexes; // 0, 1, 2 ... for the series that was indexed last
    struct SymbolUse {
        std::string name;
        const PKRangeItemBase* rangeItem;
        bool unitsOnly;
        bool wantsLinks;
        auto operator<=>(const SymbolUse&) const = default;
    };
    std::map<SymbolUse, PKDataFrame> _symbols; // of this evaluation
    using WholeChannels = std::map<std::string, PKDataFrame, std::less<>>;
    WholeChannels _ownWholeChannels;
    WholeChannels* _wholeChannels = &_ownWholeChannels; // or those of the parser that this one works for
};

// The rooms of athletes and workouts say here, at start-up, how to make their parsers: athleterange,
// workoutrange and the model-based levels evaluate with these.
struct PKExpressionHooks {
    std::function<std::unique_ptr<PKExpressionParser>(PKThread*)> makeAthleteParser;
    std::function<std::unique_ptr<PKExpressionParser>(PKThread*)> makeWorkoutParser;
};
PKExpressionHooks& expressionHooks();
