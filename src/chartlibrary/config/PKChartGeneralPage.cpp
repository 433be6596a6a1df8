/*
 * Edits a chart's title and tags and, depending on the type key, its graph settings, smoothing or
 * URL. The key picks the layout, onInitialUpdate fills the fields from a copy of the definition,
 * and the handlers then commit one change each. A title is announced while it is typed, but the
 * chart is renamed only when the entry is completed; after that the field and the views get the
 * title that really holds. A value that is already stored counts as no change.
 */
#include "chartlibrary/config/PKChartGeneralPage.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/folderNames.h"
#include "athlete/library/myCharts.h"
#include "charts/definitions/PKGraphConfig.h"
#include "core/app/PKNotices.h"
#include "widgets/entries/PKSliderWidget.h"
#include "widgets/entries/PKTokenFieldWidget.h"

#include <algorithm>

namespace {

constexpr std::string_view graphSettingsLayout
    = R"table(pagetitle, PKStaticTextFieldWidget, 0, 0, 72, 1, center, "Chart Settings"
titlelabel, PKStaticTextFieldWidget, 0, 2, 16, 1, right|middle, "Chart Title"
title, PKTextFieldWidget, 17, 2, 54, 1, limit(50)|filename
tagslabel, PKStaticTextFieldWidget, 0, 3.5, 16, 1, right|middle, "Tags"
tags, PKTokenFieldWidget, 17, 3.5, 54, 1
typelabel, PKStaticTextFieldWidget, 0, 5, 16, 1, right|middle, "Type"
type, PKSegmentedWidget, 17, 5, 54, 1, left, "chart|Chart|report|Report"
serieslabel, PKStaticTextFieldWidget, 0, 6.5, 16, 1, right|middle, "Data Series"
series, PKSegmentedWidget, 17, 6.5, 54, 1, left, "overlap|Zoom and Overlap|facet|Zoom and Separate"
rangeslabel, PKStaticTextFieldWidget, 0, 8, 16, 1, right|middle, "Ranges"
ranges, PKSegmentedWidget, 17, 8, 54, 1, left, "overlap|Zoom and Overlap|facet|Zoom and Separate|highlight|Highlight"
layoutlabel, PKStaticTextFieldWidget, 0, 9.5, 16, 1, right|middle, "Layout Direction"
layout, PKSegmentedWidget, 17, 9.5, 54, 1, left, "vertical|Vertical|horizontal|Horizontal"
fontlabel, PKStaticTextFieldWidget, 0, 11, 16, 1, right|middle, "Font Size"
font, PKSegmentedWidget, 17, 11, 54, 1, left, "-2|Tiny|-1|Small|0|Default|+1|Bigger|+2|Huge"
smoothinglabel, PKStaticTextFieldWidget, 0, 12.5, 16, 1, right|middle, "Smoothing"
smoothing, PKSliderWidget, 17, 12.5, 54, 1
)table";

constexpr std::string_view panelSettingsLayout
    = R"table(pagetitle, PKStaticTextFieldWidget, 0, 0, 50, 1, center, "Panel Settings"
titlelabel, PKStaticTextFieldWidget, 0, 2, 12, 1, right|middle, "Chart Title"
title, PKTextFieldWidget, 13, 2, 37, 1, limit(50)|filename
tagslabel, PKStaticTextFieldWidget, 0, 3.5, 12, 1, right|middle, "Tags"
tags, PKTokenFieldWidget, 13, 3.5, 37, 1
)table";

// This row and the smoothing row both sit at height 5, right below the tags, so a layout can take
// only one of them.
constexpr std::string_view urlRow = R"(urllabel, PKStaticTextFieldWidget, 0, 5, 12, 1, right|middle, "URL"
url, PKTextFieldWidget, 13, 5, 37, 1
)";

constexpr std::string_view smoothingRow
    = R"(smoothinglabel, PKStaticTextFieldWidget, 0, 5, 12, 1, right|middle, "Smoothing"
smoothing, PKSliderWidget, 13, 5, 37, 1
)";

// Read in both directions: fillGraphSettings looks up the name of a mode, onRangesChanged the mode
// of a name.
constexpr std::pair<std::string_view, RangeMode> rangeModeChoices[] = {
    { "overlap", RangeMode::Overlap }, { "facet", RangeMode::Facet }, { "highlight", RangeMode::Highlight },
    { "combine", RangeMode::Combine }, // has no segment
};
constexpr double mostSmoothing = 50;
constexpr int mostTagLines = 6;

// A chartmain gets the full table and a basicmain just title and tags; a documentmain has the URL
// as well, and any other key the smoothing slider.
std::string generalLayout(std::string_view typeKey)
{
    if (typeKey == "chartmain")
        return std::string(graphSettingsLayout);
    std::string layout(panelSettingsLayout);
    if (typeKey != "basicmain")
        layout += typeKey == "documentmain" ? urlRow : smoothingRow;
    return layout;
}

} // namespace

// The file name at this moment is kept in _firstName, and renameChart hands it to freeChartName
// along with each new title.
PKChartGeneralPage::PKChartGeneralPage(
    PKCustomWidget* parent, ConfiguredChart& chart, std::string_view typeKey)
    : PKChartPage(parent, chart, generalLayout(typeKey))
    , _firstName(chart.document().fileName())
{
}

const PKActionMap& PKChartGeneralPage::actionMap() const
{
    // Title and tags have two entries each: the first follows the typing, the second stores the
    // result.
    static constexpr PKActionEntry entries[] = {
        { "", "initialupdate", actionHandler<&PKChartGeneralPage::onInitialUpdate> },
        { "title", "changed", actionHandler<&PKChartGeneralPage::onTitleChanged> },
        { "title", "completed", actionHandler<&PKChartGeneralPage::onTitleCompleted> },
        { "tags", "changed", actionHandler<&PKChartGeneralPage::onTagsChanged> },
        { "tags", "tokenchanged", actionHandler<&PKChartGeneralPage::onTokenChanged> },
        { "type", "changed", actionHandler<&PKChartGeneralPage::onTypeChanged> },
        { "series", "changed", actionHandler<&PKChartGeneralPage::onSeriesChanged> },
        { "ranges", "changed", actionHandler<&PKChartGeneralPage::onRangesChanged> },
        { "layout", "changed", actionHandler<&PKChartGeneralPage::onLayoutChanged> },
        { "font", "changed", actionHandler<&PKChartGeneralPage::onFontChanged> },
        { "smoothing", "changed", actionHandler<&PKChartGeneralPage::onSmoothingChanged> },
        { "url", "completed", actionHandler<&PKChartGeneralPage::onUrlCompleted> },
    };
    static const PKActionMap map { &PKChartPage::actionMap(), entries };
    return map;
}

void PKChartGeneralPage::onInitialUpdate(std::string_view)
{
    const auto definition = chart().definition();
    // The title is the document's, not the definition's: changing it renames the chart.
    refillText("title", chart().document().documentTitle());
    refillTokens("tags", definition->tagSet());
    fitHeightToContent("tags", mostTagLines);
    if (const auto* const page = dynamic_cast<const PKDocumentPanelConfig*>(definition.get()))
        refillText("url", page->url());
    if (const auto* const graph = dynamic_cast<const PKGraphConfig*>(definition.get()))
        fillGraphSettings(*graph);
}

void PKChartGeneralPage::fillGraphSettings(const PKGraphConfig& graph)
{
    const auto* const ranges = std::ranges::find(
        rangeModeChoices, graph.rangeMode, [](const auto& choice) { return choice.second; });
    setTextForName("type", graph.type == GraphType::Report ? "report" : "chart");
    setTextForName("series", graph.seriesLayout == SeriesLayout::Facet ? "facet" : "overlap");
    // A mode that the table lacks is shown as overlap.
    setTextForName("ranges", ranges != std::end(rangeModeChoices) ? ranges->first : "overlap");
    setTextForName("layout", graph.layoutDirection);
    setTextForName("font", graph.fontStep);
    auto& slider = control<PKSliderWidget>("smoothing");
    // The range comes before the value, so that a smoothing of 40 meets a slider that already
    // reaches to 50.
    slider.setRange(0, mostSmoothing);
    slider.nativeWidget()->setValue(graph.smoothing);
}

// The title

void PKChartGeneralPage::announceTitle(std::string_view title)
{
    // The file name goes along to tell which chart is meant, since a title that is still being
    // typed is not stored anywhere.
    chart().notify(
        Notice::chartTitleChanged, std::make_unique<PKStringPair>(chart().document().fileName(), title));
}

void PKChartGeneralPage::onTitleChanged(std::string_view)
{
    // Only pending typing is announced here; onTitleCompleted announces the final title itself.
    if (hasPendingEdit("title"))
        announceTitle(textForName("title"));
}

void PKChartGeneralPage::onTitleCompleted(std::string_view)
{
    const auto alive = life().watch();
    std::string title = textForName("title");
    if (title.find('/') != title.npos) // pasted: the field refuses typed slashes
        title = plainFileName(title);
    // An empty title, one that starts with a dot and the present one rename nothing. The refill
    // below then puts the present title back into the field.
    if (!title.empty() && !title.starts_with('.') && title != chart().document().documentTitle())
        renameChart(title);
    // Renaming sends notices, and a listener may have deleted this page.
    if (!alive)
        return;
    // After a failed rename this brings the old title back; after a good one it shows the name
    // that freeChartName settled on, which may differ from the typed one.
    refillText("title", chart().document().documentTitle());
    // Views that followed the typing would otherwise keep a title that was refused or altered.
    announceTitle(chart().document().documentTitle());
}

void PKChartGeneralPage::renameChart(const std::string& title)
{
    // The athlete's document does the renaming, so a chart without one keeps its name.
    if (!chart().athlete() || !chart().isStillOpen())
        return;
    const PKChartDocument& document = chart().document();
    // Must be a copy: document is a reference whose fileName() tells the new name once the rename
    // is done, and the comparison and the notice below need both.
    const std::string oldName = document.fileName();
    // A default chart shares its name with My Charts, and a stray key in the title must not cost it that.
    const std::string wanted
        = freeChartName(document.documentType(), document.folderPath(), title, oldName, _firstName);
    // An empty name from freeChartName counts as a failure, just like a rename that the athlete's
    // document turns down.
    if (wanted.empty()
        || !chart().athlete()->renameChart(document.documentType(), chart().sportGroup(), oldName, wanted)) {
        // The message comes later, as the dialog may be on its way out.
        PKApp::current()->callWhenNobodyTypes([title] {
            // The lambda owns a copy of the title and uses nothing of the page, which may be gone
            // by the time it runs.
            PKApp::current()->showError(formatString("Unable to rename the chart to %s.", title));
        });
        return;
    }
    if (document.fileName() == oldName) // capitals alone do not rename a chart
        return;

    // The views must know the new name before they hear of a change under it.
    const auto alive = life().watch();
    chart().notify(Notice::chartRenamed, std::make_unique<PKStringPair>(oldName, document.fileName()));
    // The edit alters nothing but answers true, so that it counts as a change of the chart under
    // its new name.
    if (alive)
        commitChartChange([](PKPanelConfig&) { return true; });
}

// The other fields

void PKChartGeneralPage::onTagsChanged(std::string_view)
{
    fitHeightToContent("tags", mostTagLines);
}

void PKChartGeneralPage::onTokenChanged(std::string_view)
{
    const PKTagSet tags = control<PKTokenFieldWidget>("tags").tokens();
    commitChartChange([&](PKPanelConfig& definition) {
        // The same tags must answer false, or a token event that changes nothing would store the
        // chart again.
        if (definition.tagSet() == tags)
            return false;
        definition.setTagSet(tags);
        return true;
    });
}

template <class Value> void PKChartGeneralPage::store(Value PKGraphConfig::*member, const Value& value)
{
    // The value is compared with that in the graph being edited, so choosing the same segment
    // twice stores nothing the second time.
    commitGraphChange([&](PKGraphConfig& graph) { return storeIfNew(graph.*member, value); });
}

void PKChartGeneralPage::onTypeChanged(std::string_view choice)
{
    const bool isReport = choice == "report";
    // Both rows go away for a report and come back for a chart; the dialog is fitted once, after
    // both have changed.
    showRow("layout", !isReport);
    showRow("smoothing", !isReport);
    fitDialog();
    // Comes last, because the notices of a commit may end the dialog and this page with it.
    store(&PKGraphConfig::type, isReport ? GraphType::Report : GraphType::Chart);
}

void PKChartGeneralPage::onSeriesChanged(std::string_view choice)
{
    store(&PKGraphConfig::seriesLayout, choice == "facet" ? SeriesLayout::Facet : SeriesLayout::Overlap);
}

void PKChartGeneralPage::onRangesChanged(std::string_view choice)
{
    // A choice that is not in the table falls through and stores nothing.
    for (const auto& [name, mode] : rangeModeChoices)
        if (name == choice)
            return store(&PKGraphConfig::rangeMode, mode);
}

void PKChartGeneralPage::onLayoutChanged(std::string_view choice)
{
    store(&PKGraphConfig::layoutDirection, std::string(choice));
}

void PKChartGeneralPage::onFontChanged(std::string_view choice)
{
    // Kept as the text of the segment, such as -2 or +1, and not as a number, so fillGraphSettings
    // can select the segment by it.
    store(&PKGraphConfig::fontStep, std::string(choice));
}

void PKChartGeneralPage::onSmoothingChanged(std::string_view)
{
    // The number comes from the slider itself; the text of the action is not used.
    store(&PKGraphConfig::smoothing, control<PKSliderWidget>("smoothing").nativeWidget()->value());
}

void PKChartGeneralPage::onUrlCompleted(std::string_view)
{
    const std::string url = textForName("url");
    commitChartChange([&](PKPanelConfig& definition) {
        auto* const page = dynamic_cast<PKDocumentPanelConfig*>(&definition);
        // A definition of another type has no URL and is left alone, as is one that has this URL
        // already.
        if (!page || page->url() == url)
            return false;
        page->setUrl(url);
        return true;
    });
}
