#pragma once

#include "core/exchange_database.h"
#include "schema/board/BeoBoardOutline.h"
#include "schema/board/BeoCell.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoPin.h"

// The steps by which a received design is completed. DVQ_Database::OnEndLoad tells their order. Each may run again:
// it finds what it has made before, and leaves what users have decided since.
namespace sdb {

// components.cpp
// A component that isn't placed is left out, but for one that a user has taken off the board.
bool IsOnBoard(const DVQ_BeoComponent& component);
void DeleteUnplacedAndPinlessComponents(const SDB_Database& design);
void DeriveComponentValues(const SDB_Database& design);
void RebuildComponentOutlines(SDB_Database& design, Reception& received);
EPackageGroup MapPackageGroup(EBeePackageGroup group);
void ReportedTypeFromPackageGroup(EBeePackageGroup group, DVQ_BeoComponent& component);
// "4k7" and "4.7k" are 4700. The first unit letter counts wherever it stands, also the m of "47 Ohm".
double ParseValueWithUnit(const char* text);

// pins.cpp
void DeletePadsWithoutLayer(const SDB_Database& design);
void NameMountingHoles(const SDB_Database& design);
// Whether it has lost its component, or never had one. One that a user has taken out stays.
bool IsStray(const DVQ_BeoPin& pin);
void DeletePinsWithoutComponent(const SDB_Database& design);
void GivePinsTheirSentNames(const SDB_Database& design);
void MarkSurfaceMountedPins(const SDB_Database& design);

// nets.cpp
void DeleteFromTosOfUnplacedPins(const SDB_Database& design);
void PutFromTosIntoNets(const SDB_Database& design);
void GatherUnconnectedPins(const SDB_Database& design);
void SetNetTypesFromAttributes(const SDB_Database& design);

// electrical_nets.cpp
void BuildElectricalNets(const SDB_Database& design);
void BuildDifferentialPairs(const SDB_Database& design);

// copper.cpp
// The copper of the board as areas: one for each connected piece that the conductive shapes and the plane data of a net
// make on a layer, without the antipads there. Copper without a net goes to a net that is made for it. The areas of the
// last time stay where they would become the same. Others go, unless a user has changed them.
void BuildCopperAreas(DVQ_Database& design);

// board.cpp
// Gives the layers the names that were sent, in the stackup behind that of the stackup. Answers the board outline,
// which holds it.
DVQ_BeoBoardOutline BuildDefaultStackup(DVQ_Database& design);
// Afterwards, a walk over a stackup meets its layers in the order of their StackupIndex.
void SortStackups(const SDB_Database& design);
void MergeBoardOutline(const SDB_Database& design, DVQ_BeoBoardOutline& outline);

} // namespace sdb
