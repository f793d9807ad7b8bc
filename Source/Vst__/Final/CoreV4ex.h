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

    bool getbb(int id, Context context);
    void getbs(int id, Context context, char* text);
    int getbi(int id, Context context);
    double getbd(int id, Context context);
    long getbl(int id, Context context);
    short getbh(int id, Context context);
    void* getbp(int id, Context context);
    void setbb(int id, bool value, Context context);
    void setbs(int id, const CoreAnsx& value, Context context);
    void setbi(int id, int value, Context context);
    void setbd(int id, double value, Context context);
    void setbl(int id, long value, Context context);
    void setbh(int id, short value, Context context);
    void setbv(int id, Context context);

private:
    bool openEditorSide();
    bool closeEditorSide();
    short chooseSkin(short wanted);
    CoreAnsx textOf(int id, Context context);

    Descriptor& descriptor;
};
