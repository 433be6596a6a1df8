#pragma once

#include <string>
#include <string_view>

namespace DragOperation {
inline constexpr std::string_view move = "dragmove";
inline constexpr std::string_view copy = "dragcopy";
} // namespace DragOperation

// What is being dragged over a widget.
struct PKDragData {
    std::string format;
    std::string offered; // operations, with tabs between them
    std::string data;
};
