/*
 * Stands in for an engine in tests: it answers property reads from scripted values and logs writes
 * and commands as text lines. The typed getters and setters all pass through the templates read
 * and write, which work on one Script per value type. A test fills the scripts, runs the code
 * under test, then compares takeWritten with lines built by the same wrote and ran that the engine
 * logs with, so the formats cannot drift apart. One mutex guards the log and the lookups in read
 * and write.
 */
#pragma once

#include "CoreVdsp.h"

#include <functional>
#include <map>
#include <mutex>

// Return the lines that a ScriptedEngine records: `wrote` that of a value, and `ran` that of a command. These
// lines begin with `about`: the property's number and context, such as "198(3)".
inline std::string about(int property, const CoreBnst* at = nullptr)
{
    // Index 3 alone gives "198(3)", and with subindex 2 it gives "198(3, 2)". A null context or
    // index -1 leaves the bare number.
    std::string line = std::to_string(property);
    if (at && at->index != -1)
        line += "(" + std::to_string(at->index) +
                (at->subindex == -1 ? "" : ", " + std::to_string(at->subindex)) + ")";
    return line;
}
// The type comes from the property alone, because type_identity_t keeps `value` out of deduction.
// A literal 1 can thus stand for a double.
template <class T>
std::string wrote(PropertyOf<T> property, const std::type_identity_t<T>& value, const CoreBnst* at = nullptr)
{
    return about(property, at) + " = " + CoreAnsx(value).str();
}
inline std::string ran(Property::Command command, const CoreBnst* at = nullptr)
{
    return about(command, at) + "!";
}

// An engine whose answers a test sets. It records what is written, and a written value is read back.
//
//     engine.bools[Property::fullDisplay] = true;               for every context
//     engine.texts(Property::parameterLabel, 3) = "Drive";      for the context (3, -1)
//     engine.bools.live[Property::runStep] = [] { … };          called for each reading
//     engine.takeWritten()                                      wrote(Property::dry, 1), ran(Property::mix)
class ScriptedEngine : public CoreVdsp {
public:
    ScriptedEngine() : CoreVdsp({}, false) {}

    template <class T>
    class Script {
    public:
        // Both operators create a missing entry and return a reference to it without taking the
        // engine's lock, so set values up before other threads use the engine.
        T& operator[](int id) { return values[{id, any, any}]; }
        T& operator()(int id, int index, int subindex = -1) { return values[{id, index, subindex}]; }
        // An entry here hides the stored values of its property. Writes are still stored and
        // logged, but do not change what is read.
        std::map<int, std::function<T(Context)>> live;

    private:
        friend ScriptedEngine;
        // Differs from -1, which is the index of a null context, so a value for every context and
        // one for no context can coexist.
        static constexpr int any = -1000;
        std::map<std::array<int, 3>, T> values;
    };
    Script<bool> bools;
    Script<double> doubles;
    Script<long> longs;
    Script<short> shorts;
    Script<int> ints;
    Script<CoreAnsx> texts;
    std::function<void(int id, Context)> trigger;    // called for each command; may be empty

    std::vector<std::string> takeWritten()    // returns what was written since the last call
    {
        // Taking and emptying the log under one lock means that a line from another thread is
        // returned by exactly one call.
        std::lock_guard hold(lock);
        return std::exchange(written, {});
    }
    std::vector<std::string> takeVariables()    // returns only the variables of commands, as "LOADING=…"
    {
        // Cuts after the first " = ", so a value that contains " = " itself stays whole.
        const auto valueIn = [](const std::string& line) { return line.substr(line.find(" = ") + 3); };
        std::vector<std::string> variables;
        // This empties the whole log, so lines about other properties are dropped. A variable's
        // name must be logged before its value, because the value is appended to the last name
        // found.
        for (const std::string& line : takeWritten())
            if (line.starts_with(about(Property::variable)))
                variables.push_back(valueIn(line));
            else if (line.starts_with(about(Property::variableValue)))
                variables.back() += "=" + valueIn(line);
        return variables;
    }

    bool getbb(Property::Flag id, const Context* at) override { return read(bools, id, at); }
    double getbd(Property::Number id, const Context* at) override { return read(doubles, id, at); }
    long getbl(Property::Large id, const Context* at) override { return read(longs, id, at); }
    short getbh(Property::Small id, const Context* at) override { return read(shorts, id, at); }
    int getbi(Property::Whole id, const Context* at) override { return read(ints, id, at); }
    CoreAnsx getbs(Property::Text id, const Context* at) override { return read(texts, id, at); }
    void setbb(Property::Flag id, bool value, const Context* at) override { write(bools, id, value, at); }
    void setbd(Property::Number id, double value, const Context* at) override
    {
        write(doubles, id, value, at);
        // The copy goes to the same index, or to 0 without a context, and is not logged.
        if (id == Property::validInUse)    // clients read it back as storedInUse
            doubles(Property::storedInUse, at ? at->index : 0) = value;
    }
    void setbl(Property::Large id, long value, const Context* at) override { write(longs, id, value, at); }
    void setbh(Property::Small id, short value, const Context* at) override { write(shorts, id, value, at); }
    void setbi(Property::Whole id, int value, const Context* at) override { write(ints, id, value, at); }
    void setbs(Property::Text id, const CoreAnsx& value, const Context* at) override
    {
        write(texts, id, value, at);
    }
    void setbv(Property::Command id, const Context* at) override
    {
        // The command is logged before the trigger runs, so whatever the trigger writes follows it
        // in the log. The lock is free by then, which lets the trigger use the engine.
        note(ran(id, at));
        if (trigger)
            trigger(id, at ? *at : Context{-1, -1});
    }

    bool iscst() const override { return server.Length() > 0; }
    // A test sets `server` to switch both answers; while it is empty, iscst is false and this
    // returns "0".
    CoreAnsx getsd() const override { return iscst() ? server : "0"; }
    void setmt(short mode, bool) override { note("meters " + std::to_string(mode)); }
    void setck(const CoreAnsx& text) override { note("chunk " + text.str()); }
    CoreAnsx server;

private:
    template <class T>
    T read(Script<T>& script, int id, const Context* at)
    {
        const Context context = at ? *at : Context{-1, -1};
        std::function<T(Context)>* live = nullptr;
        {
            // The order is live function, exact context, then the value for every context. With
            // texts(id, 3) and texts[id] both set, context (3, -1) gets the first and (4, -1) the
            // second.
            std::lock_guard hold(lock);
            if (const auto found = script.live.find(id); found != script.live.end())
                live = &found->second;
            else if (const auto exact = script.values.find({id, context.index, context.subindex});
                     exact != script.values.end())
                return exact->second;
            else if (const auto always = script.values.find({id, script.any, script.any});
                     always != script.values.end())
                return always->second;
        }
        // The function is called after the lock is released, since it may read or write this
        // engine and the mutex is not recursive. Without any entry the result is false, 0 or an
        // empty text.
        return live ? (*live)(context) : T{};
    }
    template <class T>
    void write(Script<T>& script, PropertyOf<T> id, const T& value, const Context* at)
    {
        {
            // A write without a context replaces the value for every context, but values set for
            // an exact context still win when read. The block ends before note, which takes the
            // same lock.
            std::lock_guard hold(lock);
            (at ? script(id, at->index, at->subindex) : script[id]) = value;
        }
        note(wrote(id, value, at));
    }
    void note(const std::string& what)
    {
        std::lock_guard hold(lock);
        written.push_back(what);
    }

    std::mutex lock;
    std::vector<std::string> written;
};
