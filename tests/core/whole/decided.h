#pragma once

#include "tests/core/whole/board_client.h"
#include "tests/core/whole/decision.h"

#include <optional>

// All that users have decided, and what of it waits for its thing. A board is what clients have sent so far.
class Decided {
public:
    // What waits counts where its thing has come.
    void Apply(const RandomBoard& now);
    // Deletes again what clients have sent meanwhile.
    void LoadAgain(const RandomBoard& now);
    // The next session may begin from a file, which has what had been decided when it was saved.
    void Save(const RandomBoard& now, const Decided& inFile);

    bool Allows(const Decision& decision, const RandomBoard& now) const;
    void Add(const Decision& decision, const RandomBoard& now);
    // From now on the own one lies in the thing, if any.
    void Place(const std::shared_ptr<OwnThing>& own, int thing);
    // The one value that users have given the thing, if it can be taken back.
    std::optional<Decision> TakeBack(int thing);
    // The deletions of all that have the path.
    void Restore(const Sort& sort, const std::string& path, const RandomBoard& now);

    // Whether a client sends one of the name that a user has given one of his own.
    bool HasDouble(const RandomBoard& now) const;
    bool HasNamesake(const OwnThing& own, const RandomBoard& now) const;
    bool HasRestored() const { return std::ranges::any_of(m_all, &Decision::isTakenBack); }
    // Whether something belongs to nothing, since a client has taken away where a user had moved it, or has sent alone
    // what a user had deleted.
    bool HasHomeless(const RandomBoard& now) const;
    // Where it lies now.
    int OwnerOf(int number, const RandomBoard& now) const;
    // By a user, maybe with its owner.
    bool IsDeleted(int number, const RandomBoard& now) const;
    // A value that the client has sent is no decision any more.
    void OnSent(int number, const RandomBoard& now);
    // What a client takes away may come again.
    void OnGone(const std::vector<int>& numbers, const RandomBoard& before);

    const std::vector<Decision>& All() const { return m_all; }

private:
    // Once users have changed in which places a thing is, the one that its client tells is among them.
    void AddListed(const RandomBoard& now);
    // What is there now counts more than what has waited.
    void PutWaitingFirst();
    bool Has(const Decision& decision) const;
    // Maybe in something that does.
    bool LiesIn(int number, int place, const RandomBoard& now) const;
    bool IsWithin(int number, int owner, const RandomBoard& now) const;
    // The host's own that was made for them stay.
    void Drop(const std::function<bool(const Decision&)>& isDropped);

    std::vector<Decision> m_all; // the later one counts
    std::shared_ptr<const RandomBoard> m_last = std::make_shared<RandomBoard>();
};
