#pragma once

#include "CoreVrlg.h"

// Lets an application use an engine by a descriptor and numbered properties (the V4_ calls in Vorlan3.cpp).
// Some properties act on the descriptor, its instances and its server; all other properties are the engine's.
// If the descriptor lacks the part that a property needs, reading returns 0, false or an empty text, and
// writing does nothing. No operation throws.
class CoreV4ex {
public:
    using Context = CoreDdst::Context;
    using Descriptor = CoreMstr::CoreV4ms;

    explicit CoreV4ex(void* handle) : descriptor(*static_cast<Descriptor*>(handle)) {}

    // Creates a descriptor. `notification` is called with `context` and a HostNotification::Code.
    static Descriptor* newv4(const PluginRooms& rooms, const CoreAnsx& folder, const CoreAnsx& setupName,
                             int rate, HostNotification::Function notification, void* context);
    static void delte(Descriptor* descriptor);    // deletes a descriptor, with its server and `editorSide`

    void prcss(double** inputs, double** outputs, int frames);    // plays a block through `editorSide`

    // Reading and writing properties, by type (Properties.h)
    bool getbb(Property::Flag id, Context context);
    void getbs(Property::Text id, Context context, char* text);
    int getbi(Property::Whole id, Context context);
    double getbd(Property::Number id, Context context);
    long getbl(Property::Large id, Context context);
    short getbh(Property::Small id, Context context);
    void* getbp(Property::Pointer id, Context context);
    void setbb(Property::Flag id, bool value, Context context);
    void setbs(Property::Text id, const CoreAnsx& value, Context context);
    void setbi(Property::Whole id, int value, Context context);
    void setbd(Property::Number id, double value, Context context);
    void setbl(Property::Large id, long value, Context context);
    void setbh(Property::Small id, short value, Context context);
    void setbv(Property::Command id, Context context);

private:
    bool openEditorSide();     // returns false if `editorSide` was open already
    bool closeEditorSide();    // returns false if `editorSide` wasn't open
    short chooseSkin(short wanted);
    CoreAnsx textOf(int id, Context context);

    Descriptor& descriptor;
};
