#pragma once

#include "CoreVrlg.h"

// How a program without a host's window drives an engine: by its descriptor and numbered properties. Some ids
// act on the descriptor, its instances and its server; all others go to the engine. What a descriptor lacks
// answers 0, false or an empty text. Nothing is thrown.
class CoreV4ex {
public:
    using Context = CoreDdst::Context;
    using Descriptor = CoreMstr::CoreV4ms;

    explicit CoreV4ex(void* handle) : descriptor(*static_cast<Descriptor*>(handle)) {}

    static Descriptor* newv4(const PluginRooms& rooms, const CoreAnsx& folder, const CoreAnsx& setupName,
                             int rate, HostNotification::Function notification, void* context);
    static void delte(Descriptor* descriptor);    // with its server and instance

    void prcss(double** inputs, double** outputs, int frames);    // through the instance for an editor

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
    bool openEditorSide();
    bool closeEditorSide();
    short chooseSkin(short wanted);
    CoreAnsx textOf(int id, Context context);

    Descriptor& descriptor;
};
