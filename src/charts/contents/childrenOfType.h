/*
 * Collects those direct children of a content that a dynamic_cast accepts as the wanted type;
 * deeper descendants are not searched.
 */
#pragma once

#include "widgets/contents/PKContent.h"

// In the order of the children.
template <class Content> std::vector<Content*> childrenOfType(const PKContent& parent)
{
    std::vector<Content*> found;
    for (PKContent* child : parent.children()) {
        if (auto* content = dynamic_cast<Content*>(child))
            found.push_back(content);
    }
    return found;
}
