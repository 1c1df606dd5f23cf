#pragma once

#include "core/exchange_database.h"
#include "platform/core/log.h"
#include "schema/common/handle.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <memory>
#include <utility>

// A design that receives objects while the log is started.
class LoggedIntake : public testing::Test {
protected:
    LoggedIntake()
    {
        qor_ns::DBG::StartLog([this](const char* line) { m_log += (m_log.empty() ? "" : "\n") + NoAddress(line); });
    }
    ~LoggedIntake() override { qor_ns::DBG::StopLog(); }

    static const sdb::TypeFacts& TypeWithCode(int code)
    {
        return **std::ranges::find(sdb::AllTypes, code, &sdb::TypeFacts::code);
    }

    // The lines since the last call, without the addresses of objects.
    std::string TakeLog() { return std::exchange(m_log, ""); }

    DVQ_UID NewUid(int typeCode) { return {++m_lastId, std::int16_t(typeCode)}; }

    // A new object, which is the current one.
    DVQ_UID Add(int typeCode)
    {
        const DVQ_UID uid = NewUid(typeCode);
        design.OnAddObject(uid);
        TakeLog();
        return uid;
    }

    // An empty handle when there is no such object.
    std::unique_ptr<sdb::Handle> Find(DVQ_UID uid)
    {
        std::unique_ptr<sdb::Handle> object(TypeWithCode(uid.type).makeHandle());
        object->FindByUID(uid.id, &design);
        return object;
    }

    sdb::Value ValueOf(DVQ_UID uid, const char* property)
    {
        return Find(uid)->GetValue(*TypeWithCode(uid.type).Property(property));
    }

    std::int64_t Count(const sdb::TypeFacts& type) { return design.GetObject()->GetCount(type.id); }

    std::int64_t CountAll()
    {
        std::int64_t count = 0;
        for (const sdb::TypeFacts* type : sdb::AllTypes)
            count += Count(*type);
        return count;
    }

    // The ids of the children, or of the objects at the other ends of the links.
    std::vector<std::int64_t> Children(DVQ_UID parent, const sdb::ChildFacts& relation)
    {
        std::vector<std::int64_t> ids;
        const sdb::iDBObject* const holder = Find(parent)->GetHandle();
        for (std::int64_t i = 0; holder && i < holder->GetCount(relation.id); ++i) {
            const sdb::iDBObject* const child = holder->GetChild(relation.id, i);
            // One without a UID wasn't sent: a tie leg makes a trace for itself.
            if (std::int64_t id; (relation.link ? child->GetParent(relation.farEnd) : child)->GetUID(id))
                ids.push_back(id);
        }
        return ids;
    }

    DVQ_Database design{qor_ns::SDBAIF::CreateDatabase().get()};

private:
    static std::string NoAddress(std::string line)
    {
        const std::size_t address = line.find(" [0x");
        return address == line.npos ? line : line.erase(address, std::string_view(" [0x01234567]").size());
    }

    std::string m_log;
    std::int64_t m_lastId = 5'000'000'000; // more than 32 bits hold
};
