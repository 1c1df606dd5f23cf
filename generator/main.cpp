#include "generator/read/reader.h"
#include "generator/write/totals.h"
#include "generator/write/writers.h"

#include <exception>
#include <iostream>
#include <string_view>

int main(int argc, char** argv)
{
    if (argc != 3) {
        std::cerr << "usage: sdb-generate <schema folder> <output folder>\n"
                     "       sdb-generate --check <schema folder>\n";
        return 2;
    }
    try {
        if (std::string_view(argv[1]) == "--check")
            generator::writeTotals(generator::read(generator::load(argv[2])), std::cout);
        else
            generator::write(generator::write(generator::read(generator::load(argv[1]))), argv[2]);
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
