/*
 * Turns the texts that tests use for geometries into figures or iterators, and iterators back into
 * text.
 */
#pragma once

#include "platform/database/geometry/shape.h"
#include "platform/database/geometry/text.h"

#include <gtest/gtest.h>

namespace qor_ns::SDBAIF {

// Tests write geometries as texts.
inline Geometry Figures(const char* text)
{
    const auto geometry = GeometryFromText(text);
    EXPECT_TRUE(geometry) << text;
    // A text that cannot be read fails the test, which goes on with an empty geometry.
    return geometry.value_or(Geometry());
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
