/*
 * Loads and reads a schema folder and writes the result to an output folder; exits with 2 for
 * wrong arguments, 1 for an exception.
 */
#include "generator/read/reader.h"
#include "generator/write/writers.h"

#include <exception>
#include <iostream>

int main(int argc, char** argv)
{
    if (argc != 3) {
        std::cerr << "usage: sdb-generate <schema folder> <output folder>\n";
        return 2;
    }
    try {
        generator::write(generator::write(generator::read(generator::load(argv[1]))), argv[2]);
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
