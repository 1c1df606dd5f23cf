// The keys by which documents know what the host and its users have made.

#include "schema/models/PkgModel.h"
#include "tests/core/sessions.h"

using namespace client;

namespace {

void Make(Design& design, const char* name, double thickness)
{
    DVQ_PkgModel model;
    model.Create(&design);
    model.SetName(name);
    model.SetPkgThickness(thickness);
}

DVQ_PkgModel Find(Design& design, const char* name)
{
    DVQ_PkgModel model;
    EXPECT_TRUE(model.GetByName(&design, name)) << name;
    return model;
}

std::map<std::string, double> Models(const Design& design)
{
    std::map<std::string, double> models;
    for (DVQ_PkgModel model; model.GetNext(&design);)
        models[model.GetName().c_str()] += model.GetPkgThickness();
    return models;
}

// An importer writes the same file again and again.
void Import(Sessions& sessions)
{
    Design& design = sessions.Open();
    for (double thickness = 0; const char* name : {"A", "B", "C"})
        Make(design, name, ++thickness);
    sessions.SaveBoard();
}

std::string Decide(Sessions& sessions)
{
    Import(sessions);
    Design& design = sessions.BeginFromFiles();
    Find(design, "A").Delete();
    Find(design, "B").SetName("A");
    Find(design, "C").SetPkgThickness(5);
    Make(design, "B", 7);
    Make(design, "D", 8);
    return sessions.Save();
}

} // namespace

TEST(OwnKeys, LetDecisionsFindTheirObjectsWhateverTheseAreCalledAndWhoeverWritesTheFile)
{
    for (const bool isImportedAgain : {false, true}) {
        Sessions sessions;
        Decide(sessions);
        if (isImportedAgain)
            Import(sessions);
        Design& design = sessions.BeginFromFiles();
        EXPECT_EQ((std::map<std::string, double>{{"A", 2}, {"B", 7}, {"C", 5}, {"D", 8}}), Models(design));
        Find(design, "B").SetName("C2");
        Find(design, "D").SetName("B");
        sessions.Save();
        EXPECT_EQ((std::map<std::string, double>{{"A", 2}, {"B", 8}, {"C", 5}, {"C2", 7}}),
                  Models(sessions.BeginFromFiles()));
    }
}

TEST(OwnKeys, AreTheSameInEachRun)
{
    Sessions one, other;
    EXPECT_EQ(Decide(one), Decide(other));
}
