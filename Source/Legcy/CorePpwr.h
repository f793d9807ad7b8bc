#pragma once

#include "CoreSmph.h"

#include <climits>
#include <cstdint>
#include <vector>

class CoreLswr;
class CorePpwr;

// A change of a parameter or a property of one instance.
struct AudioUnitEvent {
    enum Type : uint32_t { parameterValue, beginGesture, endGesture, propertyChange };

    Type type = propertyChange;
    CorePpwr* unit = nullptr;
    int id = 0;
    int scope = 0;
    int element = 0;
};

struct AudioUnitParameter {
    CorePpwr* unit = nullptr;
    int id = 0;    // index of the parameter in the host's list, from 0
    int scope = 0;
    int element = 0;
};

// The interface of a plug-in instance for the editor and the display. It has numbered properties, which are
// passed as raw bytes, and parameters. A listener (CoreLswr) reports their changes on its own thread, and
// must be destroyed before the instance. `scope` and `element` are always 0.
class CorePpwr {
public:
    enum Result { done = 0, notServed = 11, instanceFailed = 12 };

    virtual ~CorePpwr() = default;

    // wsprp writes a property, and wgprp reads one; a lock lets only one of these calls run at a time. The
    // display and the controller call stprp and gtprp instead, without that lock.
    int wsprp(int id, int scope, int element, const void* data, unsigned size);
    // Sets `size` to the property's size in bytes. If `data` isn't null, it receives the value.
    int wgprp(int id, int scope, int element, void* data, unsigned* size);
    // Reads at most `room` bytes of a property, and sets `copied` to their number.
    int wgprp(int id, int scope, int element, void* data, unsigned room, unsigned& copied);

    // Operations for instances to override. gtprp reads at most `room` bytes of a property, and sets `copied`
    // to their number. stprp writes a property, and gtpri gets its size.
    virtual int gtprp(int, int, int, void* /*data*/, unsigned /*room*/, unsigned& /*copied*/)
    {
        return notServed;
    }
    virtual int stprp(int, int, int, const void* /*data*/, unsigned /*size*/) { return notServed; }
    virtual int gtpri(int, int, int, unsigned& /*size*/, bool& /*writable*/) { return notServed; }
    virtual float gtpar(int) { return 10; }               // unused; meant to return a parameter's value
    virtual void stpar(int /*id*/, float /*value*/) {}    // sets a parameter, and notifies the host
    // Reports to the host whether the user holds the parameter's control.
    virtual void holdParameter(int /*id*/, bool /*held*/) {}
    virtual void repeatParameter(int /*id*/) {}          // reports the parameter's value to the host again
    virtual bool chooseProgram(int) { return false; }    // requests a program; returns false if unsupported
    virtual float gtsrt() { return 0; }                  // returns the sample rate

    void prchg(int id, int scope, int element);       // notifies a property's listeners of a change
    void stpri(int id, float value, void* sender);    // sets a parameter, then notifies its listeners

    // Registers a listener for a parameter if `parameter` is true, else for a property. The callback's first
    // argument is `object`. For a parameter that stpri has set, it is the `sender` given to stpri, unless
    // that is null.
    int auaet(CoreLswr* listener, void* object, const AudioUnitEvent& event, bool parameter);
    void unlnk(CoreLswr* listener);    // removes all registrations of a listener

private:
    struct Registration {
        CoreLswr* listener;
        void* object;
        AudioUnitEvent event;
    };
    void announce(const std::vector<Registration>& registrations, int id, void* sender, float value);

    // Guards the lists of registrations. Lock it before a listener's queue, and call no virtual operation
    // while holding it.
    CoreSmph registering;
    CoreSmph accessing;    // held while wsprp writes a property, or wgprp reads one
    std::vector<Registration> parameters;
    std::vector<Registration> properties;
};
