#pragma once

#include "tests/core/whole/decided.h"
#include "tests/folder.h"

#include <memory>

// Of one session.
enum class Host {
    Editor,   // receives boards, has users, and saves both documents
    Receiver, // saves only the board
    Reader,   // begins with the files, and saves only what its users have decided
};

// A host, its users and its clients, through several sessions. Any part of the board comes before or after the
// decisions, or not at all.
class Story {
public:
    explicit Story(unsigned seed);

    void Open();
    void Work();
    void Save();

    const client::Design& Present() const { return *m_design; }
    // As if the same were decided directly on what clients have sent. Null when this takes a way that no story tries.
    std::unique_ptr<client::Design> Expected() const;
    bool IsFromFiles() const { return m_isFromFiles; }

    std::string text;

private:
    void CallLasting(const std::set<const Sort*>& sorts);

    // How a session begins.
    void Revise();
    void RememberLasting();
    // What each sender sends before and after the decisions are loaded.
    void Begin(Sender sender, std::vector<int>& first, std::vector<int>& later);
    void Send(std::vector<int> numbers);
    void Load(const char* file, bool inherits);
    void Save(const char* file, bool modifiedOnly);

    // What happens in it.
    void Receive();
    void Edit();
    void Decide(bool isComplete = true);
    // Whether the user can decide so.
    bool Carry(const Decision& decision);
    void SwapNames();
    void TakeBack();
    // Takes back a deletion. The next session has the thing again, as its client sends it.
    void Restore();
    void GoOn();
    // For one load, a client lacks something.
    void MissForALoad();
    // And something again, if any. Not what would leave traces.
    bool SendChanges(const BoardClient& before, const std::string& change, int again = 0,
                     bool areDecisionsLoadedAgain = false);
    void ReceiveAgain();

    // With things of the user's own, which each session has as he has left them.
    void WorkOnOwn();
    std::string AnyOwnName();
    // Within another one, or within something that clients send.
    void MakeOwn(const Sort& sort, const std::string& name, const std::shared_ptr<OwnThing>& owner, int thing);
    void MakeAnyOwn(const Sort& sort, const std::string& name);
    bool IsReserved(const OwnThing& own, const std::string& name) const;
    void RenameOwn(OwnThing& own, const std::string& name);
    void PassOwnNamesOn(OwnThing& first);
    std::pair<std::shared_ptr<OwnThing>, int> AnyPlace(const Sort& sort, const OwnThing* own = nullptr);
    void PutOwn(const std::shared_ptr<OwnThing>& own, const std::shared_ptr<OwnThing>& owner, int thing);
    void MoveOwn(const std::shared_ptr<OwnThing>& own);
    void DeleteOwn(const std::shared_ptr<OwnThing>& own);
    void ForgetOwn(const std::shared_ptr<OwnThing>& own);
    void RememberOwn();
    // Those that the host makes anew in each session that begins with a board.
    void Import();

    // What no story tries, since the pages tell users of it.
    bool IsTooEarly(const Decision& decision) const;                // before the first load has ended
    bool LeavesTraces(int number, const RandomBoard& before) const; // when the client changes it
    bool BecomeOne() const;                                         // a client's and one of the user's own
    static bool IsNameTaken(const OwnThing& own, const client::Design& design);
    bool IsWholeInFiles() const;

    int AnyThere(const std::function<bool(const Sort&)>& fits = [](const Sort&) { return true; })
    {
        return AnyThing(m_sent, m_chance, [&](const Thing& each) { return fits(*each.sort); });
    }
    int AnyThere(const std::vector<const Sort*>& sorts)
    {
        return AnyThere([&](const Sort& sort) { return std::ranges::count(sorts, &sort) > 0; });
    }

    Chance m_chance;
    const int m_steps; // at most, in one go; the first stories are the shortest
    BoardClient m_client;
    Decided m_decided;
    Decided m_decidedBefore; // this session
    Decided m_decidedInFile;
    Host m_host = Host::Editor;
    std::vector<std::shared_ptr<OwnThing>> m_own;
    std::vector<OwnThing> m_imported;
    std::set<Sender> m_there;
    RandomBoard m_sent;  // in this session
    RandomBoard m_saved; // with the decisions
    bool m_isFromFiles = false;
    const Folder m_folder;
    std::unique_ptr<client::Design> m_design;
};
