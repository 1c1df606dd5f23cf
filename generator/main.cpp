#include "generator/reader.h"
#include "generator/totals.h"

#include <exception>
#include <iostream>
#include <string_view>

int main(int argc, char** argv)
{
    if (argc != 3 || std::string_view(argv[1]) != "--check") {
        std::cerr << "usage: sdb-generate --check <schema folder>\n";
        return 2;
    }
    try {
        generator::writeTotals(generator::read(generator::load(argv[2])), std::cout);
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
