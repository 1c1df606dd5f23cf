/*
 * Gives database tests a fixture with a new design and the means to fill it: ids are numbered in
 * the design first, relations are then declared on them, and objects are created from those ids.
 * The ready-made schema comes from the member initialisers, before a test body runs. Helpers check
 * with EXPECT and carry on, since they have to return a value.
 */
#pragma once

#include "platform/database/object.h"

#include <gtest/gtest.h>
#include <vector>

namespace qor_ns::SDBAIF {

using Objects = std::vector<iDBObject*>;

// An empty design. Its schema has parts with pins, and whatever else a test numbers.
class DesignTest : public testing::Test {
protected:
    DBUID Number(const char* key)
    {
        DBUID id{key};
        EXPECT_TRUE(design->AssignID(&id));
        return id;
    }
    DBUID Relation(const char* key, const RelationFacts& facts)
    {
        const DBUID id = Number(key);
        design->DeclareRelation(&id, facts);
        return id;
    }

    iDBObject* AddPart(const char* name = nullptr) { return Add(part, partName, name); }
    iDBObject* AddPin(const char* name = nullptr) { return Add(pin, pinName, name); }
    iDBObject* AddPinTo(iDBObject* parent, const char* name = nullptr)
    {
        iDBObject* const child = AddPin(name);
        EXPECT_EQ(1, parent->Include(&partPin, child));
        return child;
    }

    static Objects ChildrenOf(const iDBObject* parent, const DBUID& relation)
    {
        Objects children;
        for (iDBObject* child = parent->GetChild(&relation, 0); child; child = child->GetNextPeer(&relation, parent))
            children.push_back(child);
        return children;
    }

    // Has to stay above the ids: members are initialised in this order, and Number and Relation
    // already use the design. For the same reason part comes before partPin, whose facts point to
    // it.
    SCL::cSharedPtr<iDatabase> design = CreateDatabase();
    const DBUID part = Number("Part"), partName = Number("Part\nName");
    const DBUID pin = Number("Pin"), pinName = Number("Pin\nName");
    const DBUID partPin = Relation("Part\nPin", {.parentType = &part});

private:
    iDBObject* Add(const DBUID& type, const DBUID& nameProperty, const char* name)
    {
        iDBObject* const object = design->Create(&type);
        if (name)
            object->SetProp(&nameProperty, name);
        return object;
    }
};

} // namespace qor_ns::SDBAIF
