// From schema/board/Pin.schema.
#pragma once

#include "schema/board/enums.h"
#include "schema/common/object.h"
#include "schema/ids.h"

class DVQ_Component;
class DVQ_Pad;
class DVQ_Test;
class DVQ_TestLink;
class SDB_Pad;

class SDB_Pin : public sdb::Object<SDB_Pin> {
public:
    static const sdb::TypeFacts Facts;

    using Handle::AddDrawingParameters, Handle::GetDrawingParameters, Handle::RemoveDrawingParameters;
    using Handle::GetByUID, Handle::GetUID, Handle::SetUID;
    using Handle::GetFullGeometry;
    using Object::DVQLoader, Object::GetDVQLoader;

    // Properties
    SYS_String GetName() const override;
    bool SetName(const SYS_String& value);
    // Where the component is soldered.
    ESide GetSide() const; // Bottom unless set
    bool SetSide(const ESide& value);
    SYS_Point GetEnd(int index) const; // in 10 nm
    bool SetEnd(const SYS_Point& value, int index);
    DVQ_Angle GetTurn() const; // in 1/10,000 degree; 900000 unless set
    bool SetTurn(const DVQ_Angle& value);
    bool IsSelected() const;
    bool SetSelected(const bool& value);
    bool IsHighlighted() const;
    bool SetHighlighted(const bool& value);

    // Children: Pad
    void IncludePad(DVQ_Pad& child);
    void ExcludePad(DVQ_Pad& child);
    bool IsPadIncluded(const DVQ_Pad& child) const;
    std::int64_t GetPadCount() const;
    bool GetNextPad(DVQ_Pad* child) const;
    bool GetPadByName(DVQ_Pad* child, const char* name) const;
    using cPadCollection = sdb::ChildCollection<SDB_Pad, SchemaIds::DBUID_Pin_Pad>;

    // Child: Shield
    bool SetShield(DVQ_Pad& child);
    bool GetShield(DVQ_Pad* child) const;
    bool SetShield(DVQ_Component& child);
    bool GetShield(DVQ_Component* child) const;
    int GetShieldType() const;

    // Linked through TestLink: Test
    void IncludeTest(DVQ_Test& other, DVQ_TestLink* link = nullptr);
    void ExcludeTest(DVQ_TestLink& link);
    void ExcludeTest(DVQ_Test& other);
    void ExcludeAllTests();
    bool GetTestLink(const DVQ_Test& other, DVQ_TestLink* link) const;
    bool GetNextTest(DVQ_TestLink* link) const;
    bool GetNextTest(DVQ_Test* other, DVQ_TestLink* link) const;
    std::int64_t GetTestCount() const;

    // Parents
    bool GetComponent(DVQ_Component* parent) const;
    void ExcludeFromComponent();
    bool GetHolder(SYSDB::External::cInterface* parent) const; // of any type, whatever that of the handle
    bool GetHolderHandle(SYSDB::External::cHandle& parent) const;
    int GetHolderType() const;

    // Properties that a derived handle may answer otherwise
    virtual double GetLoad() const { return {}; } // in F
    virtual SYS_String GetNote() const { return {}; }
    virtual bool SetNote(const SYS_String&) { return true; }
};

// A connection of a component, with a pad on each layer.
class DVQ_Pin : public SDB_Pin {
public:
    // The name begins with that of the Component and a point, which SetName puts there; it stores nothing and answers 0
    // when another Pin bears the name.
    int SetName(const SYS_String& name);
    void SetNameDirect(const SYS_String& name);
    SYS_String GetShortName() const;
    // Counts the pins around this one that are closer than the distance, whatever they belong to.
    int CountNeighbours(double distance) const;

    class DVQLoader;
    static DVQ_InputInterface_DB* GetDVQLoader(SDB_Database* database);
    using cLoader = DVQLoader;

protected:
    // Turns this one.
    void Turn();
};

class DVQ_Pin::DVQLoader : public sdb::OwnLoader<DVQ_Pin> {
public:
    using OwnLoader::OwnLoader;

    // Also counts.
    int OnAddObject(DVQ_UID uid) override;

private:
    // Of the pins that have come.
    int m_count;
};

// Turns all pins of the component.
void TurnAll(DVQ_Component& component);
