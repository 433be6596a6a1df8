#pragma once

#include <memory_resource>
#include <type_traits>

// A map or set of plain elements, freed in one piece: taking millions of nodes apart would outlast a request
// to quit.
template <class Tree> class TreeArena {
public:
    Tree* operator->() const { return _tree; }
    Tree& operator*() const { return *_tree; }

private:
    static_assert(std::is_trivially_destructible_v<typename Tree::value_type>);
    std::pmr::monotonic_buffer_resource _memory;
    Tree* _tree = std::pmr::polymorphic_allocator<>(&_memory).new_object<Tree>();
};
