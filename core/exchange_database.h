#pragma once

#include "core/database.h"

#include <map>
#include <vector>

class DVQ_BeoComponent;
class DVQ_BeoLayer;

// The database of a host that exchanges designs with client applications.
class DVQ_Database : public SDB_Database {
public:
    explicit DVQ_Database(qor_ns::SDBAIF::iDatabase* root);
    ~DVQ_Database() override;

    // One without a design, for loaders that are made without a database: it holds nothing and makes nothing.
    static DVQ_Database& None();

    // The state of a design that is being received stays with the design: other databases over its root share it.
    void Attach(qor_ns::SDBAIF::iDatabase* root, qor_ns::SDBAIF::iIDSet* ids) override;
    void Clear() override;
    void Load(qor_ns::SCL::iStorageItem* root) override;

    // The newest database; null once that is destroyed. Where other threads make databases, ask Instance.
    static DVQ_Database* s_db;
    static DVQ_Database* Instance();

    // Prepares the design for a load. The layers of the last one are known until this one brings its own.
    void Init(int layerCount, const char* stackupName);
    int OnStartLoad() override;
    // Completes what has been received: deletes what is incomplete, and derives what verification works on. Listeners
    // hear of it as of a load.
    int OnEndLoad() override;

    // The layers of the last load that has brought any, those that have come since, and those of a file, by their
    // numbers in the exchange. Two may have one electrical number: the first is the layer of that number, until it is
    // sent anew as another object.
    void OnAddLayer(const DVQ_BeoLayer& layer);
    // Leaves a layer unknown that the load hasn't brought.
    void OnRenameLayer(const DVQ_BeoLayer& layer);
    qor_ns::SYS_String GetLayerName(int exchangeNumber) const;
    // A gap has the type -1, a number above all layers itself.
    int GetLayerType(int exchangeNumber) const;
    // The electrical number, or 0. A number above all layers has -1; while there are no layers, each has itself.
    std::uint64_t GetPhysicalLayerNumber(std::uint64_t exchangeNumber) override;
    bool GetLayer(std::uint64_t electricalNumber, DVQ_BeoLayer* layer) const;
    // The highest electrical number, or -1. Without any, the end of a load makes it the highest exchange number + 1.
    int GetBottomLayer() const { return m_reception->bottomLayer; }
    // All layers. Those that are known are in the order of their arrival, the others where they were made.
    std::vector<DVQ_BeoLayer> GetLayersInOrder() const;
    void OnNamedAhead(DVQ_UID object) override;
    // Notes that the component has got a placement outline. Answers whether a load goes on, whose end gathers them all.
    bool NoteOutlineOf(const DVQ_BeoComponent& component);

    // The name of the product that the design comes from, if it is one of those that are known here.
    qor_ns::SYS_String GetDesignType() const;

    // Everything in a command of another client is refused. Without a client of its own the database takes everything.
    void SetThisClientId(std::uint16_t client);
    // The client whose transaction is being received, or 0.
    std::uint16_t GetOtherClientId() const { return m_transactionClient; }
    void SetClientType(std::uint16_t client, std::int16_t type) { m_clientTypes[client] = type; }
    // -1 when it isn't known.
    std::int16_t GetClientType(std::uint16_t client) const;

    // Where the designs come from, in numbers of the host.
    using SourceType = int;
    void SetSource(SourceType source) { m_source = source; }
    SourceType GetSource() const { return m_source; }

    int OnStartTransaction(std::uint16_t client) override;
    int OnEndTransaction(std::uint16_t client) override;
    int OnStartCommand(std::int16_t command, std::uint16_t client) override;
    int OnEndCommand() override;
    // Lengths arrive in the units of the exchange.
    int OnSetAttributePoint(std::int16_t code, DVQ_Point value) override;
    int OnSetAttributeMeasure(std::int16_t code, DVQ_Measure value) override;
    int OnSetAttributeDMeasure(std::int16_t code, DVQ_DMeasure value) override;

    // The pad instance goes when the load ends, unless a geometry comes for it that has a layer.
    void DeletePad(qor_ns::SDBAIF::iDBObject* pad);

    // Under this key, shapes are the clearances of pads.
    static DBUID DBUID_Antipad;

private:
    DVQ_Database() = default;
    void Complete();
    void Register(const DVQ_BeoLayer& layer);
    void RegisterLoadedLayers();
    void SetCommandClient(std::uint16_t client);

    std::map<std::uint16_t, std::int16_t> m_clientTypes;
    std::uint16_t m_thisClient = 0;
    std::uint16_t m_commandClient = 0;
    std::uint16_t m_transactionClient = 0;
    SourceType m_source = 0;
};

// A name that no object of the type bears: the base, or the base with a number from the counter on. "dummy" when there
// is no database to ask.
qor_ns::SYS_String GetUniqueName(const DVQ_Database* database, const qor_ns::SDBAIF::DBUID* type,
                                 const qor_ns::SYS_String& base, std::int64_t& counter);
