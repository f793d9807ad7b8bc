// The functions that the plug-in exports, for hosts, the daemon and stand-alone players.

#include "CoreDsif.h"
#include "CoreDtsv.h"
#include "CoreEdit.h"
#include "CoreV4ex.h"
#include "CoreVrlg.h"

#define EXPORTED extern "C" __attribute__((visibility("default")))

// Keeps the plug-in's static objects from being destroyed when the process exits: a host may exit while
// instances are open, whose threads still use these objects. The linker uses this function instead of the
// system's.
extern "C" __attribute__((visibility("hidden"))) int __cxa_atexit(void (*)(void*), void*, void*)
{
    return 0;
}

// 1 if an instance has failed to open. Applications that load the plug-in read this symbol.
EXPORTED int _oome;
int _oome = 0;

namespace {

// Returns the functions by which the effect creates its display, editor and server.
const PluginRooms& rooms()
{
    static const PluginRooms rooms{
        .display = [](const PanelParts& panel, CoreSptr<HostNotification> notification,
                      bool notifies) { return std::make_shared<CoreDsif>(panel, notification, notifies); },
        .editor =
            [](const PanelParts& panel, CoreSptr<PanelDisplay> display, AudioEffect* effect) {
                return std::make_shared<CoreEdit>(panel, *display, effect, EditorSettings(*panel.engine));
            },
        .server =
            [](const CoreAnsx& folder, const CoreAnsx& setupName, ServerContainer::MakeInstance make) {
                return std::make_unique<CoreDtsv>(folder, setupName, std::move(make));
            },
        .openingFailed = &_oome,
    };
    return rooms;
}

template <class Value, class Read>
void answer(void* handle, Value* value, Read read)
{
    if (handle && value)
        *value = read(CoreV4ex(handle));
}
template <class Write>
void tell(void* handle, Write write)
{
    if (handle)
        write(CoreV4ex(handle));
}

}

EXPORTED AEffect* VSTPluginMain(HostCallback host)
{
    if (!host || host(nullptr, HostCall::version, 0, 0, nullptr, 0) == 0)
        return nullptr;
    try {
        return (new CoreVrlg(host, rooms()))->getAeffect();
    } catch (...) {
        return nullptr;
    }
}

EXPORTED void V4_newv4(void** handle, const char* folder, const char* setupName, int rate,
                       HostNotification::Function notification, void* context)
{
    if (handle && folder && setupName)
        *handle = CoreV4ex::newv4(rooms(), folder, setupName, rate, notification, context);
}
EXPORTED void V4_delte(void* handle)
{
    if (handle)
        CoreV4ex::delte(static_cast<CoreMstr::CoreV4ms*>(handle));
}
EXPORTED void V4_prcss(void* handle, double** inputs, double** outputs, int frames)
{
    tell(handle, [=](CoreV4ex engine) { engine.prcss(inputs, outputs, frames); });
}

// Properties: `a` and `b` are the index and subindex of the context.
EXPORTED void V4_getbb(void* handle, bool* value, int id, int a, int b)
{
    answer(handle, value, [=](CoreV4ex engine) { return engine.getbb(id, {a, b}); });
}
EXPORTED void V4_setbb(void* handle, bool value, int id, int a, int b)
{
    tell(handle, [=](CoreV4ex engine) { engine.setbb(id, value, {a, b}); });
}
EXPORTED void V4_getbs(void* handle, char* text, int id, int a, int b)
{
    if (text)
        tell(handle, [=](CoreV4ex engine) { engine.getbs(id, {a, b}, text); });
}
EXPORTED void V4_setbs(void* handle, const char* value, int id, int a, int b)
{
    if (value)
        tell(handle, [=](CoreV4ex engine) { engine.setbs(id, value, {a, b}); });
}
EXPORTED void V4_getbi(void* handle, int* value, int id, int a, int b)
{
    answer(handle, value, [=](CoreV4ex engine) { return engine.getbi(id, {a, b}); });
}
EXPORTED void V4_setbi(void* handle, int value, int id, int a, int b)
{
    tell(handle, [=](CoreV4ex engine) { engine.setbi(id, value, {a, b}); });
}
EXPORTED void V4_getbd(void* handle, double* value, int id, int a, int b)
{
    answer(handle, value, [=](CoreV4ex engine) { return engine.getbd(id, {a, b}); });
}
EXPORTED void V4_setbd(void* handle, double value, int id, int a, int b)
{
    tell(handle, [=](CoreV4ex engine) { engine.setbd(id, value, {a, b}); });
}
EXPORTED void V4_getbl(void* handle, long* value, int id, int a, int b)
{
    answer(handle, value, [=](CoreV4ex engine) { return engine.getbl(id, {a, b}); });
}
EXPORTED void V4_setbl(void* handle, long value, int id, int a, int b)
{
    tell(handle, [=](CoreV4ex engine) { engine.setbl(id, value, {a, b}); });
}
EXPORTED void V4_getbh(void* handle, short* value, int id, int a, int b)
{
    answer(handle, value, [=](CoreV4ex engine) { return engine.getbh(id, {a, b}); });
}
EXPORTED void V4_setbh(void* handle, short value, int id, int a, int b)
{
    tell(handle, [=](CoreV4ex engine) { engine.setbh(id, value, {a, b}); });
}
EXPORTED void V4_setbv(void* handle, int id, int a, int b)
{
    tell(handle, [=](CoreV4ex engine) { engine.setbv(id, {a, b}); });
}
EXPORTED void V4_getbp(void* handle, void** value, int id, int a, int b)
{
    answer(handle, value, [=](CoreV4ex engine) { return engine.getbp(id, {a, b}); });
}
