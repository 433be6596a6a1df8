#pragma once

#include "core/objects/PKObject.h"

// Stored objects and platform classes are made by name. Each room registers its classes in one explicit
// function that the program calls at start-up, because static registrars vanish from static libraries.

using PKCreator = std::unique_ptr<PKObject> (*)();

// The first registration of a name stays.
void registerClass(std::string_view name, PKCreator);

template <class Class> void registerClass(std::string_view name)
{
    registerClass(name, []() -> std::unique_ptr<PKObject> { return std::make_unique<Class>(); });
}

// Null for an unregistered name.
std::unique_ptr<PKObject> createObjectByName(std::string_view name);

// The same, but null also when the object is of another class.
template <class Class> std::unique_ptr<Class> createByName(std::string_view name)
{
    auto object = createObjectByName(name);
    auto* wanted = dynamic_cast<Class*>(object.get());
    if (wanted)
        object.release();
    return std::unique_ptr<Class>(wanted);
}

// After this call every look-up finds nothing.
void releaseClassRegistry();

// The classes of this room.
void registerCoreClasses();
