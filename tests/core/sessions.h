#pragma once

#include "platform/core/storage_tree.h"
#include "tests/folder.h"
#include "tests/schema/client.h"

#include <fstream>
#include <memory>

// Sessions of one host, which keeps nothing between them but its files.
class Sessions {
public:
    using Board = std::vector<client::Update>;

    explicit Sessions(bool areUIDsLasting = false)
    {
        if (areUIDsLasting)
            withLastingUIDs = {nullptr};
    }

    // The next one, in which nothing is there yet.
    client::Design& Open()
    {
        design = std::make_unique<client::Design>();
        CallLasting();
        return *design;
    }
    // The next one. Clients have sent this before the decisions are loaded.
    client::Design& Begin(const Board& board = {})
    {
        Open();
        Receive(board);
        LoadDecisions();
        return *design;
    }
    client::Design& BeginFromFiles()
    {
        Open();
        qor_ns::SCL::cStorageTree board;
        EXPECT_TRUE(board.Inherit(m_folder / "board.xml")) << board.GetError();
        design->Load(board.GetRoot());
        LoadDecisions();
        return *design;
    }
    void Receive(const Board& board)
    {
        design->OnStartLoad();
        for (const client::Update& update : board)
            design->Receive(update);
        design->OnEndLoad();
    }
    // What clients send is theirs, so the host keeps the decisions meanwhile.
    void ReceiveAgain(const Board& board)
    {
        const qor_ns::SCL::cStorageTree decisions;
        design->SetLastingUIDs(true); // within a session they always do
        design->Save(decisions.GetRoot(), true);
        Receive(board);
        design->Load(decisions.GetRoot());
        design->OnEndLoad();
        design->SetLastingUIDs(false);
        CallLasting();
    }
    void LoadDecisions()
    {
        if (qor_ns::SCL::cStorageTree decisions; decisions.Load(m_folder / "decisions.xml"))
            design->Load(decisions.GetRoot());
        design->OnEndLoad();
    }
    // These answer what they write.
    std::string SaveBoard() { return Write("board.xml", false); }
    std::string SaveDecisions() { return Write("decisions.xml", true); }
    std::string Save()
    {
        SaveBoard();
        return SaveDecisions();
    }

    std::vector<const qor_ns::SDBAIF::DBUID*> withLastingUIDs; // types, or null for all
    std::unique_ptr<client::Design> design;

private:
    void CallLasting() const
    {
        for (const qor_ns::SDBAIF::DBUID* type : withLastingUIDs)
            design->SetLastingUIDs(true, type);
    }
    std::string Write(const char* name, bool modifiedOnly)
    {
        qor_ns::SCL::cStorageTree tree;
        design->Save(tree.GetRoot(), modifiedOnly);
        EXPECT_TRUE(tree.Save(m_folder / name)) << tree.GetError();
        std::ifstream file(m_folder / name);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    const Folder m_folder;
};
