/*
 * Wraps a rapidjson tree: PKJson owns one, and a PKJsonMember points to a value inside it. Reading
 * through an empty member gives an empty or missing value and writing through one does nothing, so
 * lookups can be chained without checks. member and append create what is not there, with memory
 * from the tree's allocator. Adding to an object or array, replacing a value or parsing again can
 * move or drop values, so members fetched earlier must not be used after that.
 */
#include "core/encoding/PKJson.h"

#include "core/text/numbers.h"
#include "core/text/text.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <rapidjson/document.h>
#include <rapidjson/error/en.h>
#include <rapidjson/memorystream.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

using rapidjson::Value;

// Limits the depth of a tree from outside, as copying and writing one call themselves for every level.
struct PKJsonTree : rapidjson::Document {
    static constexpr unsigned deepestLevel = 256;
    // The number of objects and arrays now open. parse sets it to zero, and reads it after a
    // failure to tell the reason.
    unsigned level = 0;

    // Returning false makes the reader stop. The level then stays at 257, above the limit, by
    // which parse knows this failure from a syntax error.
    bool StartObject() { return ++level <= deepestLevel && rapidjson::Document::StartObject(); }
    // Tests the level before lowering it, so closing the outermost object at level 1 still
    // succeeds.
    bool EndObject(rapidjson::SizeType count) { return level-- && rapidjson::Document::EndObject(count); }
    bool StartArray() { return ++level <= deepestLevel && rapidjson::Document::StartArray(); }
    bool EndArray(rapidjson::SizeType count) { return level-- && rapidjson::Document::EndArray(count); }

    // The library's own conversion makes 1e37 of "0e-94".
    bool RawNumber(const char* text, rapidjson::SizeType length, bool)
    {
        // Whole means that the conversion uses up all of the text and the number fits: 12 passes,
        // while 1.5 and 1e3 stop early.
        const auto isWhole = [&](auto& number) {
            const auto [end, failure] = std::from_chars(text, text + length, number);
            return end == text + length && failure == std::errc();
        };
        // Signed comes first, unsigned catches what lies above its range, and the rest becomes a
        // double. Large identifiers thus keep all their digits up to 64 bits.
        if (int64_t number; isWhole(number))
            return Int64(number);
        if (uint64_t number; isWhole(number))
            return Uint64(number);
        return Double(parseDouble({ text, length }));
    }
};

static Value* valueOf(void* value)
{
    return static_cast<Value*>(value);
}

// An empty view's data may be null, which the library takes for a mistake.
static rapidjson::Value::StringRefType textOf(std::string_view text)
{
    return { text.empty() ? "" : text.data(), rapidjson::SizeType(text.size()) };
}

// The text before its first zero byte, as the callers take it for names and messages.
std::string PKJsonMember::stringValue() const
{
    const auto* value = valueOf(_value);
    return value && value->IsString() ? std::string(value->GetString()) : std::string();
}

double PKJsonMember::doubleValue() const
{
    const auto* value = valueOf(_value);
    // Only for numbers stored as doubles: a parsed 5.0 gives 5, but a parsed 5 gives the missing
    // value. numberValue takes both.
    return value && value->IsDouble() ? value->GetDouble() : missingValue;
}

int PKJsonMember::intValue() const
{
    const auto* value = valueOf(_value);
    // INT_MAX stands for no value: nothing there, another type, a fraction or a number beyond 32
    // bits.
    return value && value->IsInt() ? value->GetInt() : INT_MAX;
}

double PKJsonMember::numberValue() const
{
    const auto* value = valueOf(_value);
    return value && value->IsNumber() ? value->GetDouble() : missingValue;
}

bool PKJsonMember::boolValue() const
{
    return _value && valueOf(_value)->IsTrue();
}

bool PKJsonMember::isArray() const
{
    return _value && valueOf(_value)->IsArray();
}

bool PKJsonMember::isObject() const
{
    return _value && valueOf(_value)->IsObject();
}

static bool areEqual(const Value& a, const Value& b);

static bool hasMembersOf(const Value& object, const Value& other)
{
    return std::all_of(other.MemberBegin(), other.MemberEnd(), [&](const auto& member) {
        const auto found = object.FindMember(member.name);
        // A null member counts as absent, so the other object may have nulls that this one lacks.
        return found == object.MemberEnd() ? member.value.IsNull() : areEqual(found->value, member.value);
    });
}

static bool areEqual(const Value& a, const Value& b)
{
    if (a.IsArray() && b.IsArray())
        return std::equal(a.Begin(), a.End(), b.Begin(), b.End(), areEqual);
    // Everything but two arrays or two objects is left to the library, which compares numbers by
    // value: 1 equals 1.0.
    if (!a.IsObject() || !b.IsObject())
        return a == b;
    // The first half compares all members of b with those of a; the second only has to find
    // members of a that b lacks. {"x":1,"y":null} equals {"x":1}, whichever comes first.
    return hasMembersOf(a, b) && std::all_of(a.MemberBegin(), a.MemberEnd(), [&](const auto& member) {
        return member.value.IsNull() || b.HasMember(member.name);
    });
}

bool PKJsonMember::equals(const PKJsonMember& other) const
{
    // A member that points to nothing compares like a stored null.
    const Value null;
    return areEqual(_value ? *valueOf(_value) : null, other._value ? *valueOf(other._value) : null);
}

unsigned PKJsonMember::size() const
{
    const auto* value = valueOf(_value);
    return !value ? 0 : value->IsObject() ? value->MemberCount() : value->IsArray() ? value->Size() : 0;
}

PKJsonMember PKJsonMember::at(unsigned index) const
{
    auto* value = valueOf(_value);
    if (!value || !value->IsArray() || index >= value->Size())
        return {};
    return { &(*value)[index], _tree };
}

PKJsonMember PKJsonMember::lookupMember(std::string_view name) const
{
    auto* value = valueOf(_value);
    if (!value || !value->IsObject())
        return {};
    // This name only borrows the caller's text, which is enough for a search. member copies it, as
    // there it stays in the tree.
    const auto found = value->FindMember(Value(textOf(name)));
    return found == value->MemberEnd() ? PKJsonMember() : PKJsonMember(&found->value, _tree);
}

bool PKJsonMember::hasMember(std::string_view name) const
{
    // lookupMember also finds members that are null; here they count as absent.
    const auto* value = valueOf(lookupMember(name)._value);
    return value && !value->IsNull();
}

void PKJsonMember::setNull()
{
    if (_value)
        valueOf(_value)->SetNull();
}

void PKJsonMember::setString(std::string_view text)
{
    if (_value)
        valueOf(_value)->SetString(textOf(text), _tree->GetAllocator());
}

void PKJsonMember::setDouble(double number)
{
    if (_value)
        valueOf(_value)->SetDouble(finiteOrMissing(number)); // JSON has only finite numbers
}

void PKJsonMember::setInt(int number)
{
    if (_value)
        valueOf(_value)->SetInt(number);
}

void PKJsonMember::setEmptyArray()
{
    if (_value)
        valueOf(_value)->SetArray();
}

PKJsonMember PKJsonMember::member(std::string_view name)
{
    auto* value = valueOf(_value);
    if (!value)
        return {};
    // A value of another kind is dropped for an empty object. On an empty tree,
    // member("a").member("b") therefore builds {"a":{"b":null}}.
    if (!value->IsObject())
        value->SetObject();
    if (const auto found = lookupMember(name); found._value)
        return found;
    auto& allocator = _tree->GetAllocator();
    value->AddMember(Value(textOf(name), allocator), Value(), allocator);
    // New members go to the end, and stay null until the caller sets them.
    return { &(value->MemberEnd() - 1)->value, _tree };
}

PKJsonMember PKJsonMember::append()
{
    auto* value = valueOf(_value);
    if (!value)
        return {};
    if (!value->IsArray())
        value->SetArray();
    value->PushBack(Value(), _tree->GetAllocator());
    return { &(*value)[value->Size() - 1], _tree };
}

void PKJsonMember::assignValue(const PKJsonMember& other)
{
    if (!_value)
        return;
    // Copied whole before anything is replaced: the other value may lie inside this one.
    Value copy;
    // An empty other leaves the copy null, and so sets this value to null. The copy uses this
    // tree's allocator, so it does not depend on the other tree's life.
    if (other._value)
        copy.CopyFrom(*valueOf(other._value), _tree->GetAllocator());
    *valueOf(_value) = copy;
}

void PKJsonMember::mergeMissingMembers(const PKJsonMember& other)
{
    if (!_value)
        return;
    if (!valueOf(_value)->IsObject())
        valueOf(_value)->SetObject();
    const auto* source = valueOf(other._value);
    // Merging a value with itself would add nothing.
    if (!source || !source->IsObject() || source == _value)
        return;
    // Fills in only what is absent or null, and does not merge inside members that both have.
    // {"a":1,"b":null} merged with {"a":2,"b":3,"c":4} gives {"a":1,"b":3,"c":4}.
    for (auto& [name, value] : source->GetObject()) {
        const std::string_view key(name.GetString(), name.GetStringLength());
        // The source needs no tree here, as assignValue only reads it and allocates from its own.
        if (!hasMember(key))
            member(key).assignValue({ const_cast<Value*>(&value), nullptr });
    }
}

PKJson::PKJson()
    : _ownTree(std::make_unique<PKJsonTree>())
{
    _tree = _ownTree.get();
    // The tree is itself the root value. It is cast before it becomes a void pointer, because
    // valueOf turns that back into a Value*.
    _value = static_cast<Value*>(_tree);
}

PKJson::PKJson(const PKJsonMember& member)
    : PKJson()
{
    assignValue(member);
}

// The cast picks the constructor for members, which copies into a new tree. Without it, this
// constructor would delegate to itself.
PKJson::PKJson(const PKJson& other)
    : PKJson(static_cast<const PKJsonMember&>(other))
{
}

PKJson& PKJson::operator=(const PKJson& other)
{
    if (this != &other)
        assignValue(other);
    return *this;
}

PKJson::~PKJson() = default;

bool PKJson::parse(std::string_view text)
{
    using namespace rapidjson;
    // The root lets go of its content before Clear frees the memory under it.
    _tree->SetNull();
    _tree->GetAllocator().Clear();
    _tree->level = 0;

    Reader reader;
    MemoryStream stream(text.data(), text.size());
    // The reader gets *_tree instead of the Document it is handed: the handlers are not virtual,
    // and only those of PKJsonTree count levels and convert numbers.
    const auto read = [&](Document&) {
        // Iterative parsing keeps the open levels off the call stack, and numbers passed on as
        // text arrive in RawNumber.
        return !reader.Parse<kParseIterativeFlag | kParseNumbersAsStringsFlag>(stream, *_tree).IsError();
    };
    _tree->Populate(read);
    if (!reader.HasParseError())
        return true;
    const char* reason = _tree->level > PKJsonTree::deepestLevel
        ? "Too many levels."
        : GetParseError_En(reader.GetParseErrorCode());
    // After a failure the tree is an object whose "error" member holds the message, with nothing
    // of the partly read text.
    setNull();
    member("error").setString(
        "Error parsing JSON at offset " + std::to_string(reader.GetErrorOffset()) + ": " + reason);
    return false;
}

// Gives compact text without line breaks. Null members are written as well, so trees that equals
// calls the same can give different texts.
std::string PKJson::stringify() const
{
    rapidjson::StringBuffer buffer;
    rapidjson::Writer writer(buffer);
    _tree->Accept(writer);
    return std::string(buffer.GetString(), buffer.GetSize());
}
