#include "expression/expressionReference.h"

#include <fstream>
#include <iostream>

// Writes the expression reference to the file it is given, while the program is built.
int main(int argc, char** argv)
{
    std::ofstream file(argc == 2 ? argv[1] : "", std::ios::binary);
    file << expressionReferenceHtml();
    if (file.close(), file)
        return 0;
    std::cerr << "Usage: " << argv[0] << " FILE\n";
    return 1;
}
