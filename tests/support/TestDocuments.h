/*
 * Gives tests small settings, home, athlete and workout documents that go through real loading and
 * saving. The shared template writes the magic and one root field with build and text, and loading
 * takes them back in the same order. setText stores under the update mutex and then marks the
 * document modified; text() copies under the same mutex. Function members let a test step in
 * during a write or an update, and atomic counters tell it how often documents were told of a
 * child's change.
 */
#pragma once

#include "core/app/PKApp.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/documents/PKSettingsDocumentBase.h"
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/encoding/PKWriter.h"

// Small documents that stand on the disk like the real ones of the rooms above the core: magic, root record,
// build, and one text as their contents.
template <class Base> class TestDocument : public Base {
public:
    TestDocument(std::string_view word, uint32_t rootField)
        : _word(word)
        , _rootField(rootField)
    {
    }

    std::string text() const
    {
        // The copy is made while the lock is held, so the caller's string stays as it is when a
        // later setText changes the document.
        PKSharedLock lock("TestDocument::text", this->updateMutex());
        return _text;
    }
    void setText(std::string_view text)
    {
        {
            // The inner block gives the lock up before setModified is called. Anything that call
            // sets off can then use text(), which takes the same mutex and would block if it were
            // still held here.
            PKUniqueLock lock("TestDocument::setText", this->updateMutex());
            _text = text;
        }
        this->setModified(true);
    }

    void clearDocument() override
    {
        Base::clearDocument();
        _text.clear();
    }
    bool loadDocument(PKReader& reader, std::string_view, std::string& error) override
    {
        // Starting empty means that a file without a text field leaves an empty text, not the one
        // from before.
        clearDocument();
        PKDecoder file(reader);
        std::string build;
        // The order of these conditions matters: the decoder reads from the same reader, so the
        // magic has to be consumed before the root field can be read.
        if (!this->readMagic(reader, _word) || !file.readNext() || file.fieldNumber() != _rootField) {
            error = "Invalid file.";
            return false;
        }
        PKDecoder root(file.valueSpan());
        // Any field but the build ends up in the text, and a later one replaces an earlier one.
        // With createdBuild "381" and value "abc", build becomes "381" and _text "abc".
        while (root.readNext())
            (root.fieldNumber() == Field::createdBuild ? build : _text) = root.stringValue();
        // The loop ends on a false from readNext, which does not tell the end of the data from a
        // broken field, so damage is asked for afterwards.
        return !root.isDamaged() && this->checkCreatedBuild(build, error);
    }
    bool writeDocument(PKWriter& writer) override
    {
        PKEncoder root(_rootField);
        root.encodeString(Field::createdBuild, createdBuild);
        root.encodeString(Field::value, text());
        // The text is already encoded and no lock is held here, so the hook may call setText. If
        // it changes "a" to "b", this write still puts "a" in the file while text() gives "b".
        if (whileWriting)
            whileWriting();
        return this->writeMagic(writer, _word) && root.writeTo(writer);
    }

    // A test can change this before a save to make loadDocument hand another build to
    // checkCreatedBuild.
    std::string createdBuild = "381";
    std::function<void()> whileWriting; // runs when the contents are encoded, but not on the disk yet

private:
    std::string_view _word;
    uint32_t _rootField;
    std::string _text;
};

class TestSettings final : public TestDocument<PKSettingsDocumentBase> {
public:
    TestSettings();
    std::string dataLocation() const override { return _dataLocation; }
    bool isInDataStore(std::string_view path) const override;
    // The counter is kept as the document's text, so it is saved and loaded with it. An empty text
    // counts as 0, and setCrashCounter(3) stores "3" and marks the document modified.
    unsigned crashCounter() const override { return unsigned(std::atoi(text().c_str())); }
    void setCrashCounter(unsigned counter) override { setText(std::to_string(counter)); }
    int appearance() const override { return 0; }

private:
    std::string _dataLocation;
};

class TestHome final : public TestDocument<PKHomeDocumentBase> {
public:
    TestHome()
        : TestDocument(homeExtension, Field::homeRoot)
    {
    }
    std::string documentType() const override;
    std::string importFolder() override;
    std::string chartLibraryFolder(std::string_view documentKind) override;
    void addKnownDevice(const PKDevice& device) override { knownDevices.push_back(device); }
    // The first two arguments play no part: serial number "77" gives "Ann", any other an empty
    // string.
    std::string findAthleteByDevice(
        std::string_view, std::string_view, std::string_view serialNumber) const override
    {
        return serialNumber == "77" ? "Ann" : "";
    }
    size_t athleteCount() const override { return 1; }
    std::string anonymousId() const override { return {}; }
    void setRunRecordValue(std::string_view key, std::string_view value) override
    {
        // Values are appended, not replaced: after a=1 and then a=2 the text is "a=1;a=2;", so a
        // test sees each call and their order.
        setText(text() + formatString("%s=%s;", key, value));
    }
    void setChartTags(std::string_view kind, std::string_view fileName, const PKTagSet& tags) override
    {
        // The key joins both names, as in "kind/file"; a second call for the same pair replaces
        // the tags.
        chartTags[std::string(kind) + '/' + std::string(fileName)] = tags;
    }

    void updateFromChildDocument(PKDocumentBase&) override { ++athleteSaves; }

    std::map<std::string, PKTagSet> chartTags;
    std::vector<PKDevice> knownDevices;
    std::atomic<int> athleteSaves { 0 };
};

class TestAthlete final : public TestDocument<PKDocumentBase> {
public:
    TestAthlete()
        : TestDocument(athleteExtension, Field::athleteRoot)
    {
    }
    std::string documentType() const override;
    void updateFromChildDocument(PKDocumentBase&) override
    {
        // When deferUpdate() says true, nothing is started here, so updates can be lower than the
        // number of children that reported.
        if (!deferUpdate())
            startUpdateDocument();
    }
    void startUpdateDocument() override
    {
        // Counted before the hook runs, so the hook finds its own update included: 1 during the
        // first.
        ++updates;
        if (whileUpdating)
            whileUpdating();
    }

    std::atomic<int> updates { 0 };
    std::function<void()> whileUpdating; // runs before the save of a workout has ended
};

class TestWorkout final : public TestDocument<PKDocumentBase> {
public:
    TestWorkout()
        : TestDocument(workoutExtension, Field::workoutRoot)
    {
    }
    std::string documentType() const override;
};

void registerTestKinds();

// Settings, home and one athlete, "Ann", open in a data store: the folder named by ZEQ_TEST_STORE, or else
// one in the data folder.
class TestStore {
public:
    TestStore();
    ~TestStore();

    std::string path(std::string_view name) const; // below the data store
    // A workout of Ann's that is on the disk and not open.
    std::string addWorkout(std::string_view name, std::string_view text) const;

    TestSettings* settings;
    TestHome* home;
    TestAthlete* athlete; // null where the real kind was registered before
    PKDocumentBase* athleteDocument;

private:
    std::string _athleteHandle;
};

// Null both when openDocument gives null and when the document is of another class, so callers
// must check the result.
template <class Document> Document* openAs(std::string_view path, std::string& handle)
{
    return dynamic_cast<Document*>(PKApp::current()->openDocument(path, handle));
}
