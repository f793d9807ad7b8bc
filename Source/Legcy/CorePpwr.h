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
    int id = 0;    // number of the parameter in the host's order
    int scope = 0;
    int element = 0;
};

// How the editor and the display reach a plug-in instance: by numbered properties, as raw bytes, and by
// parameters. Changes are announced on the thread of a listener (CoreLswr), which has to be destroyed before
// the instance. Scope and element are always 0 here.
class CorePpwr {
public:
    enum Result { done = 0, notServed = 11, instanceFailed = 12 };

    virtual ~CorePpwr() = default;

    // wsprp writes a property, and wgprp reads one; a lock lets only one of these calls run at a time. The
    // display and the controller call stprp and gtprp instead, without that lock.
    int wsprp(int id, int scope, int element, const void* data, unsigned size);
    // Sets `size` to the property's size, and reads the value into `data` unless that is null.
    int wgprp(int id, int scope, int element, void* data, unsigned* size);
    // Reads at most `room` bytes, and sets `copied` to their number.
    int wgprp(int id, int scope, int element, void* data, unsigned room, unsigned& copied);

    // What an instance implements. gtprp reads at most `room` bytes of a property, and sets `copied` to their
    // number; stprp writes a property, and gtpri gets its size.
    virtual int gtprp(int, int, int, void* /*data*/, unsigned /*room*/, unsigned& /*copied*/)
    {
        return notServed;
    }
    virtual int stprp(int, int, int, const void* /*data*/, unsigned /*size*/) { return notServed; }
    virtual int gtpri(int, int, int, unsigned& /*size*/, bool& /*writable*/) { return notServed; }
    virtual float gtpar(int) { return 10; }                     // would return a parameter's value; unused
    virtual void stpar(int /*id*/, float /*value*/) {}          // moves a parameter, and tells the host
    virtual void holdParameter(int /*id*/, bool /*held*/) {}    // tells the host whether a control is held
    virtual void repeatParameter(int /*id*/) {}                 // sends the value to the host once more
    virtual bool chooseProgram(int) { return false; }           // false: the caller has to load the program
    virtual float gtsrt() { return 0; }                         // returns the sample rate

    void prchg(int id, int scope, int element);       // tells a property's listeners that it has changed
    void stpri(int id, float value, void* sender);    // moves a parameter, then notifies its listeners

    // Registers a listener for an event: of a parameter if `parameter` is true, else of a property. The
    // callback gets `object` for a property, and the `sender` of stpri for a parameter.
    int auaet(CoreLswr* listener, void* object, const AudioUnitEvent& event, bool parameter);
    void unlnk(CoreLswr* listener);    // removes all registrations of a listener

private:
    struct Registration {
        CoreLswr* listener;
        void* object;
        AudioUnitEvent event;
    };
    void announce(const std::vector<Registration>& registrations, int id, void* sender, float value);

    // Guards the lists of registrations. Taken before the lock of a listener's queue, and never held while
    // the instance is called.
    CoreSmph registering;
    CoreSmph accessing;    // held by wsprp and wgprp
    std::vector<Registration> parameters;
    std::vector<Registration> properties;
};
