/*
 * Checks what documents share through their base class: updates held back and released, lists of
 * chart names, and the ties between parent and child documents. The test athlete counts its
 * updates, and ListingDocument supplies a list that is edited in place through the pointer from
 * chartNames.
 */
#include "support/TestDocuments.h"

#include "core/documents/PKChartDocument.h"

#include <gtest/gtest.h>

namespace {

class ListingDocument final : public TestDocument<PKDocumentBase> {
public:
    ListingDocument()
        : TestDocument("list", 1)
    {
    }
    std::vector<std::string>* chartNames(std::string_view, std::string_view view) override
    {
        // Null for an unknown view; inserting and removing then have nothing to change.
        return view == "known" ? &names : nullptr;
    }
    std::vector<std::string> names;
};

} // namespace

TEST(DocumentBase, HeldUpdatesStartOnceAtTheLastRelease)
{
    TestAthlete athlete;
    TestWorkout workout;
    athlete.holdUpdates(false); // one release too many does no harm
    athlete.holdUpdates(true);
    athlete.holdUpdates(true);
    athlete.updateFromChildDocument(workout);
    athlete.updateFromChildDocument(workout);
    // Two holds need two releases; the two requests made meanwhile become one update.
    athlete.holdUpdates(false);
    EXPECT_EQ(athlete.updates, 0);
    athlete.holdUpdates(false);
    EXPECT_EQ(athlete.updates, 1);
    athlete.updateFromChildDocument(workout);
    EXPECT_EQ(athlete.updates, 2);
}

TEST(DocumentBase, ChartNamesKeepTheirOrder)
{
    using Names = std::vector<std::string>;
    struct Case {
        const char* view;
        const char* name;
        const char* anchor;
        Names expected;
    };
    // A new name goes after its anchor, or to the end if the anchor is not found; b counts as the
    // B already there.
    const Case cases[] = {
        { "known", "new", "B", { "A", "B", "new", "C" } },
        { "known", "new", "absent", { "A", "B", "C", "new" } },
        { "known", "new", "", { "A", "B", "C", "new" } },
        { "known", "b", "A", { "A", "B", "C" } },
        { "unknown", "new", "B", { "A", "B", "C" } },
    };
    for (const Case& c : cases) {
        ListingDocument document;
        document.names = { "A", "B", "C" };
        document.insertChartName("", c.view, c.name, c.anchor);
        EXPECT_EQ(document.names, c.expected) << c.name << ' ' << c.anchor;
        document.removeChartName("", c.view, "NEW");
        EXPECT_EQ(document.names, Names({ "A", "B", "C" }));
    }
}

TEST(DocumentBase, FamiliesComeApartInAnyOrder)
{
    auto parent = std::make_unique<TestAthlete>();
    auto first = std::make_unique<TestWorkout>(), second = std::make_unique<TestWorkout>();
    TestAthlete other;
    parent->addChildDocument(*first);
    parent->addChildDocument(*first);
    parent->addChildDocument(*second);
    // Moves second away from parent, so destroying parent leaves it alone. At the end other goes
    // before second, as locals are destroyed in reverse order, so here a child outlives its
    // parent.
    other.addChildDocument(*second); // a child has one parent
    first.reset();
    parent.reset();
    EXPECT_EQ(second->parentDocument(), &other);
}
