#pragma once

#include "platform/database/geometry/shape.h"
#include "platform/database/geometry/text.h"

#include <gtest/gtest.h>

namespace qor_ns::SDBAIF {

// Tests write geometries as texts.
inline Geometry Figures(const char* text)
{
    std::string shape;
    EXPECT_TRUE(ShapeFromText(text, shape)) << text;
    return DecodeShape(shape);
}

inline SCL::cSharedPtr<iGeomIter> Iterator(const char* text)
{
    SCL::cSharedPtr<iGeomIter> iterator;
    HandOut(Figures(text), iterator.Receive());
    return iterator;
}

inline std::string Text(iInputGeomIter& iterator)
{
    return TextOf(ReadGeometry(iterator));
}

} // namespace qor_ns::SDBAIF
