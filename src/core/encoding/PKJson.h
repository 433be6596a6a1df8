#pragma once

#include <memory>
#include <string>
#include <string_view>

struct PKJsonTree;

// One value inside a PKJson, which must outlive it. A view also ends when its object or array grows: take a
// new one after adding to a container. A view of nothing reads like a missing value; changing it does
// nothing.
class PKJsonMember {
public:
    PKJsonMember() = default;

    std::string stringValue() const; // empty unless it is a text
    // Numbers are kept as they were written: 5.0 is a double, 5 an integer, and neither reads as the other.
    double doubleValue() const; // else missingValue
    int intValue() const; // else INT_MAX
    double numberValue() const; // either form, for data from outside
    bool boolValue() const; // false unless it is true

    bool exists() const { return _value != nullptr; } // true for null, too
    bool isArray() const;
    bool isObject() const;
    // Compares numbers by value and members in any order; a null member equals an absent one.
    bool equals(const PKJsonMember&) const;

    unsigned size() const; // members of an object or elements of an array
    PKJsonMember at(unsigned index) const;
    bool hasMember(std::string_view name) const; // false when it is null
    PKJsonMember lookupMember(std::string_view name) const;

    // These make the value what they need, whatever it was before.
    void setNull();
    void setString(std::string_view);
    void setDouble(double);
    void setInt(int);
    void setEmptyArray();
    PKJsonMember member(std::string_view name); // added as null when it is not there
    PKJsonMember append();
    void assignValue(const PKJsonMember&); // a deep copy
    void mergeMissingMembers(const PKJsonMember&); // those that are absent or null here

protected:
    PKJsonMember(void* value, PKJsonTree* tree)
        : _value(value)
        , _tree(tree)
    {
    }

    void* _value = nullptr;
    PKJsonTree* _tree = nullptr;
};

// A JSON document, and the view of its own root.
class PKJson : public PKJsonMember {
public:
    PKJson(); // null
    explicit PKJson(const PKJsonMember&);
    PKJson(const PKJson&);
    PKJson& operator=(const PKJson&);
    ~PKJson();

    // On failure the document is an object whose member "error" tells what is wrong and where.
    [[nodiscard]] bool parse(std::string_view text);
    std::string stringify() const; // compact

private:
    std::unique_ptr<PKJsonTree> _ownTree;
};
