#pragma once

#include "widgets/contents/PKTableContent.h"

class PKUnits;

// Builds the drawing of one row of a list, line by line from the top. Styles are those of PKApp::headingFont.
class RowCard {
public:
    struct Column {
        std::string_view style;
        float gap = 0; // to its left
        HorizontalAlignment alignment = HorizontalAlignment::Left;
    };
    using Columns = std::vector<Column>;
    using Texts = std::vector<std::string>;

    explicit RowCard(float width);

    // The first text stands at the left, and is cut short where it would push the others over the right edge.
    void addHeading(const Columns&, const Texts&, bool emphasized = false);
    // Moves the columns together, and makes the figures smaller, rather than run over the edge.
    PKTableContent& addTable(const Columns&, const std::vector<Texts>& rows);
    void addText(std::string_view style, std::string_view text);
    void addPicture(PKImage*, float side); // what follows stands beside it
    void addSpace(float height) { _top += height; }
    void setCompliance(std::string_view key) { _compliance = key; }

    bool hasRoomFor(std::string_view style, std::string_view text) const;
    bool hasRoomFor(const Columns&, const std::vector<Texts>& rows) const; // with the smallest gaps
    float height() const;
    std::unique_ptr<PKContent> finish();

    static float characterWidth(std::string_view style);
    static float lineHeight(std::string_view style);

private:
    PKTableContent& makeTable(const Columns&, const std::vector<Texts>& rows);
    float widestLine() const;
    void place(PKContent&);

    std::unique_ptr<PKContent> _content;
    float _padding;
    float _left;
    float _right;
    float _top;
    std::string _compliance;
};

const PKUnits& libraryUnits(std::string_view variable); // as the user has chosen them

// Time, distance and stress in one line, of a workout or of all in a range.
struct CardTotals {
    double duration = 0;
    double distance = 0;
    double stress = 0;
};
void addTotals(RowCard&, const CardTotals&, int distancePrecision);

void showSelected(PKContent& card, bool selected);
