#pragma once

#include "core/exchange/reception.h"
#include "platform/database/author.h"
#include "platform/database/object.h"
#include "platform/exchange/input.h"

#include <memory>
#include <set>
#include <vector>

namespace sdb {

// Hands what the exchange sends on to the loader for the type of the object that is being sent.
//
// Objects of one type that follow each other have one loader. Types that aren't exchanged have none, and all that comes
// for their objects is accepted and ignored.
//
// A listener may send objects while a loader is at work. They get loaders of their own, and when the interrupted
// callback returns, its object is the current one again.
class ExchangeIntake : public DVQ_InputInterface {
public:
    // Somebody else may own a type. The exchange then changes its objects but makes none.
    virtual void SetOwnedType(std::int16_t code) { m_ownedTypes.insert(code); }
    virtual bool IsOwnedType(std::int16_t code) const { return m_ownedTypes.contains(code); }
    // A loader has made the object because a relation named it before it was sent itself.
    virtual void OnNamedAhead(DVQ_UID /*object*/) {}
    AwaitedRelations& Awaited() const { return m_reception->awaited; }

    int OnStartTransaction(std::uint16_t) override { return Accepted; }
    int OnEndTransaction(std::uint16_t) override { return Accepted; }

    int OnAddObject(DVQ_UID object) override { return Begin(&Loader::OnAddObject, object); }
    // Several operations: the listeners of a type hear of each object while it still has its name.
    int OnDeleteObject(DVQ_UID object) override
    {
        ChooseLoaderFor(object);
        return WithLoader([&](Loader& loader) { return loader.OnDeleteObject(object); });
    }
    int OnModifyObject(DVQ_UID object) override { return Begin(&Loader::OnModifyObject, object); }
    int OnEndObjectUpdate() override { return Send(&Loader::OnEndObjectUpdate); }

    int OnSetAttributeChar(std::int16_t code, char value) override
    {
        return Send(&Loader::OnSetAttributeChar, code, value);
    }
    int OnSetAttributeShort(std::int16_t code, std::int16_t value) override
    {
        return Send(&Loader::OnSetAttributeShort, code, value);
    }
    int OnSetAttributeLong(std::int16_t code, std::int32_t value) override
    {
        return Send(&Loader::OnSetAttributeLong, code, value);
    }
    int OnSetAttributeString(std::int16_t code, const char* value) override
    {
        return Send(&Loader::OnSetAttributeString, code, value);
    }
    int OnSetAttributeDouble(std::int16_t code, double value) override
    {
        return Send(&Loader::OnSetAttributeDouble, code, value);
    }
    int OnSetAttributePoint(std::int16_t code, DVQ_Point value) override
    {
        return Send(&Loader::OnSetAttributePoint, code, value);
    }
    int OnSetAttributeDateTime(std::int16_t code, const char* value) override
    {
        return Send(&Loader::OnSetAttributeDateTime, code, value);
    }
    int OnSetAttributeBool(std::int16_t code, bool value) override
    {
        return Send(&Loader::OnSetAttributeBool, code, value);
    }
    int OnSetAttributeMeasure(std::int16_t code, DVQ_Measure value) override
    {
        return Send(&Loader::OnSetAttributeMeasure, code, value);
    }
    int OnSetAttributeDMeasure(std::int16_t code, DVQ_DMeasure value) override
    {
        return Send(&Loader::OnSetAttributeDMeasure, code, value);
    }
    int OnSetAttributeAngle(std::int16_t code, DVQ_Angle value) override
    {
        return Send(&Loader::OnSetAttributeAngle, code, value);
    }
    int OnSetAttributeUID(std::int16_t code, DVQ_UID value) override
    {
        return Send(&Loader::OnSetAttributeUID, code, value);
    }
    int OnDeleteAttribute(std::int16_t code) override { return Send(&Loader::OnDeleteAttribute, code); }

    int OnAddChildRelation(DVQ_UID child) override { return Send(&Loader::OnAddChildRelation, child); }
    int OnAddStrongChildRelation(DVQ_UID child) override { return Send(&Loader::OnAddStrongChildRelation, child); }
    int OnAddParentRelation(DVQ_UID parent) override { return Send(&Loader::OnAddParentRelation, parent); }
    int OnAddStrongParentRelation(DVQ_UID parent) override { return Send(&Loader::OnAddStrongParentRelation, parent); }
    int OnDeleteRelation(DVQ_UID object) override { return Send(&Loader::OnDeleteRelation, object); }

    int OnAddGeometry(DVQ_Geometry* geometry) override { return Send(&Loader::OnAddGeometry, geometry); }
    int OnDeleteGeometry() override { return Send(&Loader::OnDeleteGeometry); }

protected:
    using Loader = DVQ_InputInterface;

    // While it is closed, all that comes is refused.
    bool m_isOpen = true;
    std::shared_ptr<Reception> m_reception = Reception::Of(nullptr);

private:
    // Null without a design.
    virtual qor_ns::SDBAIF::iDatabase* GetDesign() const = 0;
    // Null for a type that isn't exchanged.
    virtual std::unique_ptr<Loader> MakeLoader(std::int16_t typeCode) = 0;

    // The time in which a loader works on a callback.
    class RunningCallback {
    public:
        explicit RunningCallback(ExchangeIntake& intake) : m_intake(intake) { ++m_intake.m_turn.calls; }
        RunningCallback(const RunningCallback&) = delete;
        ~RunningCallback()
        {
            if (!m_intake.m_turn.calls) // a listener has sent objects meanwhile
                m_intake.Resume();
            --m_intake.m_turn.calls;
        }

    private:
        ExchangeIntake& m_intake;
        const qor_ns::SDBAIF::Authorship m_client{qor_ns::SDBAIF::Author::Client};
    };

    template <class Do> int WithLoader(Do work)
    {
        if (!m_isOpen)
            return Refused;
        if (!m_turn.loader)
            return Accepted;
        const RunningCallback running(*this);
        return work(*m_turn.loader);
    }
    // A callback is one operation, complete before any listener hears of it.
    template <class Do> int AsOne(Do work)
    {
        return WithLoader([&](Loader& loader) {
            int answer = Accepted;
            const auto send = [&] { answer = work(loader); };
            if (auto* const design = GetDesign())
                design->AsOne(send);
            else
                send();
            return answer;
        });
    }
    template <class... Values> int Send(int (Loader::*callback)(Values...), Values... values)
    {
        return AsOne([&](Loader& loader) { return (loader.*callback)(values...); });
    }
    int Begin(int (Loader::*callback)(DVQ_UID), DVQ_UID object)
    {
        ChooseLoaderFor(object);
        return AsOne([&](Loader& loader) {
            const int answer = (loader.*callback)(object);
            if (!Awaited().IsEmpty())
                RelateAwaited(object);
            return answer;
        });
    }
    void RelateAwaited(DVQ_UID object);
    void ChooseLoaderFor(DVQ_UID object)
    {
        if (m_isOpen && (object.type != m_turn.typeCode || m_turn.calls))
            ChooseLoader(object.type);
    }
    void ChooseLoader(std::int16_t typeCode);
    void Resume();

    struct LoaderTurn {
        std::unique_ptr<Loader> loader;
        std::int16_t typeCode = DVQ_UID().type; // that the loader was chosen for
        int calls = 0;                          // that the loader is working on
    };
    LoaderTurn m_turn;
    std::vector<LoaderTurn> m_interrupted;
    std::set<std::int16_t> m_ownedTypes;
};

} // namespace sdb
