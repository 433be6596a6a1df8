#pragma once

#include <memory>
#include <string>
#include <string_view>

class PKEncoder;

// Root of every class that carries a name, is stored in a document or is made by class name.
class PKObject {
public:
    PKObject() = default;
    explicit PKObject(std::string_view name)
        : _name(name)
    {
    }
    virtual ~PKObject() = default;

    const std::string& name() const { return _name; }
    virtual void setName(std::string_view name) { _name = name; }

    // Overrides cast the other object to their own class first; castForCompare logs a failed cast.
    virtual bool compareObjects(const PKObject& other) const;

    virtual void encode(PKEncoder&) const { }
    // The bytes are the payload of the object's own record, valid during the call only.
    virtual bool decode(std::string_view) { return true; }

protected:
    PKObject(const PKObject&) = default;
    PKObject& operator=(const PKObject&) = default;

private:
    std::string _name;
};

// False for objects of different classes, whatever their contents.
bool objectsEqual(const PKObject& first, const PKObject& second);

// "<unknown>" before the application object exists.
std::string objectClassName(const PKObject&);

// The other object as a Class, or null and a line in the log that names the comparing class.
template <class Class> const Class* castForCompare(const PKObject& other, std::string_view className);
void logBadCast(std::string_view className, const PKObject& other);

template <class Class> const Class* castForCompare(const PKObject& other, std::string_view className)
{
    auto* same = dynamic_cast<const Class*>(&other);
    if (!same)
        logBadCast(className, other);
    return same;
}
