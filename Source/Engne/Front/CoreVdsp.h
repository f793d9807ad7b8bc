#pragma once

#include "CoreDdst.h"

#include <atomic>

// The engine as panels, the host's callbacks and the capture see it: the properties of one chain, which is
// selected by some of them, or of the whole engine. Who shares one shares the selection.
//
// Tests of panels override the single properties, and do without an engine.
//
//     305    the selected chain
//     443    can a chain be selected? Otherwise it is the whole engine
//     226    runs the batch, and then sees to the chains that its program asks for
class CoreVdsp {
public:
    using Context = CoreDdst::Context;

    CoreVdsp(CoreSptr<CoreDdst> engine, bool selectable);
    virtual ~CoreVdsp() = default;

    virtual bool getbb(int id, const Context* context = nullptr);
    virtual double getbd(int id, const Context* context = nullptr)
    {
        return engine->getbd(id, context, chain);
    }
    virtual long getbl(int id, const Context* context = nullptr) { return engine->getbl(id, context, chain); }
    virtual short getbh(int id, const Context* context = nullptr);
    virtual int getbi(int id, const Context* context = nullptr) { return engine->getbi(id, context, chain); }
    virtual CoreAnsx getbs(int id, const Context* context = nullptr)
    {
        return engine->getbs(id, context, chain);
    }

    virtual void setbb(int id, bool value, const Context* context = nullptr);
    virtual void setbd(int id, double value, const Context* context = nullptr)
    {
        engine->setbd(id, value, context, chain);
    }
    virtual void setbl(int id, long value, const Context* context = nullptr)
    {
        engine->setbl(id, value, context, chain);
    }
    virtual void setbh(int id, short value, const Context* context = nullptr);
    virtual void setbi(int id, int value, const Context* context = nullptr)
    {
        engine->setbi(id, value, context, chain);
    }
    virtual void setbs(int id, const CoreAnsx& value, const Context* context = nullptr)
    {
        engine->setbs(id, value, context, chain);
    }
    virtual void setbv(int id, const Context* context = nullptr);

    void getab(int id, CoreArrt<bool>& table) { engine->getab(id, table, chain); }
    void getad(int id, CoreArrt<double>& table) { engine->getad(id, table, chain); }
    void getah(int id, CoreArrt<short>& table) { engine->getah(id, table, chain); }
    void getai(int id, CoreArrt<int>& table) { engine->getai(id, table, chain); }

    virtual bool iscst() const { return engine->iscst(); }
    virtual CoreAnsx getsd() const { return engine->getsd(); }
    virtual void setmt(short mode, bool force) { engine->setmt(mode, force); }
    // A program's text takes the place of the state, as a chunk that loads later.
    virtual void setck(const CoreAnsx& text) { engine->setck(text, true); }

private:
    short lastChain();
    void select(bool newSelectable);
    void placeChains();

    const CoreSptr<CoreDdst> engine;
    std::atomic<bool> selectable;
    std::atomic<short> chain;
};
