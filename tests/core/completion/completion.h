/*
 * Gives each test one design to fill through handles, to complete with OnEndLoad and to read back.
 * Make creates an object in it, PinOf, Component and Give build on that, and Names and NetOf turn
 * results into text. Edits count as the client's for the whole test unless a narrower scope names
 * another author.
 */
#pragma once

#include "platform/database/author.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"
#include "schema/general/GoAttribute.h"
#include "tests/schema/client.h"

// A design that is set up through handles, as a client would, to be completed.
class Completion : public testing::Test {
protected:
    using Texts = std::vector<std::string>;
    using Attributes = std::vector<std::pair<const char*, const char*>>;

    template <class T> T Make()
    {
        T object;
        object.Create(&design);
        return object;
    }
    template <class T> T Make(const char* name)
    {
        T object = Make<T>();
        object.SetName(name);
        return object;
    }
    DVQ_BeoPin PinOf(DVQ_BeoComponent component, DVQ_BeoNet net = {})
    {
        DVQ_BeoPin pin = Make<DVQ_BeoPin>();
        component.IncludeBeoPin(pin);
        net.IncludeBeoPin(pin);
        return pin;
    }
    // One that stays.
    DVQ_BeoComponent Component()
    {
        const auto component = Make<DVQ_BeoComponent>();
        // Completion deletes a client's component that has no pin, so this one needs it.
        PinOf(component);
        return component;
    }
    template <class T> void Give(T& owner, const Attributes& attributes)
    {
        // Keeps order and duplicates, since each pair becomes an attribute of its own.
        for (const auto& [name, value] : attributes) {
            auto attribute = Make<DVQ_GoAttribute>(name);
            attribute.SetValue(value);
            owner.IncludeGoAttribute(attribute);
        }
    }

    template <class T> Texts Names() const
    {
        Texts names;
        for (T object; object.GetNext(&design);)
            names.push_back(object.GetName());
        return names;
    }
    template <class T> static std::string NetOf(const T& object)
    {
        DVQ_BeoNet net;
        return object.GetBeoNet(&net) ? net.GetName() : "none";
    }

    client::Design design;

private:
    // Lives as long as the fixture, so it also covers edits between the scopes of a test.
    const qor_ns::SDBAIF::Authorship m_client{qor_ns::SDBAIF::Author::Client};
};
