#pragma once

#include "CoreDdsp.h"
#include "EngineLink.h"

// The engine that everybody holds: it plays here, or, while it is linked, on a server. Its calls are those of
// CoreDdsp, which tells what they do. What isn't about properties, blocks and the state always stays here.
//
// What a server doesn't acknowledge throws the name of the call; a read without an answer is 0, false or "0".
class CoreDdst : protected CoreDdsp {
public:
    using CoreDdsp::Context, CoreDdsp::wholeEngine;

    // The link may also serve the file tree among the services. Without one the engine makes its own.
    explicit CoreDdst(const CorePrcs::Services& services, const ProcessorSetup::Source& source,
                      bool libraryWithoutCache = false, CoreSptr<EngineLink> link = {});

    using CoreDdsp::set__, CoreDdsp::boots, CoreDdsp::setmt, CoreDdsp::setrt, CoreDdsp::getpl;

    // The link
    bool iscst() const { return link->iscst(); }
    CoreAnsx getsd() const { return link->getsd(); }
    bool strtc(const CoreAnsx& address, int port) { return link->strtc(address, port); }
    bool strte(const CoreAnsx& address, int port, const CoreAnsx& setupFolder, const CoreAnsx& setupName,
               bool withConsole, bool opening = false)
    {
        return link->strte(address, port, setupFolder, setupName, withConsole, opening);
    }
    void stopc() { link->stopc(); }
    void abort() { link->abort(); }

    // Its server has gone, and nobody plays in its place yet: blocks are silent, and reads tell nothing.
    bool lost() const { return beingReplaced || link->lost(); }
    struct Replacement {    // while it lives, another engine takes the place of the lost one
        explicit Replacement(CoreDdst& engine) : engine(engine) { engine.beingReplaced = true; }
        ~Replacement() { engine.beingReplaced = false; }
        Replacement(const Replacement&) = delete;
        CoreDdst& engine;
    };

    // The audio thread. Inputs and outputs are both floats or both doubles.
    void prcss(const HostBlock& host, short hostChannels);

    bool getbb(Property::Flag id, const Context* context = nullptr, short chain = wholeEngine);
    double getbd(Property::Number id, const Context* context = nullptr, short chain = wholeEngine);
    double positionOf(const Context& control, short chain, double unanswered);    // by a server
    long getbl(Property::Large id, const Context* context = nullptr,
               short chain = wholeEngine);    // 32 bits from a server
    short getbh(Property::Small id, const Context* context = nullptr, short chain = wholeEngine);
    int getbi(Property::Whole id, const Context* context = nullptr, short chain = wholeEngine);
    CoreAnsx getbs(Property::Text id, const Context* context = nullptr, short chain = wholeEngine);
    void setbb(Property::Flag id, bool value, const Context* context = nullptr, short chain = wholeEngine);
    void setbd(Property::Number id, double value, const Context* context = nullptr,
               short chain = wholeEngine);
    void setbl(Property::Large id, long value, const Context* context = nullptr, short chain = wholeEngine);
    void setbh(Property::Small id, short value, const Context* context = nullptr, short chain = wholeEngine);
    void setbi(Property::Whole id, int value, const Context* context = nullptr, short chain = wholeEngine);
    void setbs(Property::Text id, const CoreAnsx& value, const Context* context = nullptr,
               short chain = wholeEngine);
    void setbv(Property::Command id, const Context* context = nullptr, short chain = wholeEngine);
    void getab(Property::Flag id, CoreArrt<bool>& table, short chain = wholeEngine);
    void getad(Property::Number id, CoreArrt<double>& table, short chain = wholeEngine);
    void getah(Property::Small id, CoreArrt<short>& table, short chain = wholeEngine);
    void getai(Property::Whole id, CoreArrt<int>& table, short chain = wholeEngine);

    CoreAnsx getck(bool lazy, bool withoutMenus);    // a server's has its menus always
    void setck(const CoreAnsx& text, bool later = false);

    // CoreDdstServer.cpp: the server's half. Reads the body of a request with that code (1000 to 1022) from
    // the channel, has the engine serve it, and answers. Without an engine, for a client that isn't bound to
    // one yet, the body is dropped. Nothing is thrown: what fails is answered as not served.
    static void recve(short code, CoreDdst* engine, CorePtlc& channel);

private:
    void sendFile(CorePtlc& channel);
    bool mayRead(const std::string& file);    // does a setup name it, or a folder that it is in?

    const CoreSptr<EngineLink> link;
    std::atomic<bool> beingReplaced = false;
};
