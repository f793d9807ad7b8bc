#pragma once

#include "CoreFrme.h"
#include "CoreSptr.h"

// Brings what is typed to the character display, as long as that asks for it. It goes with the window.
class CoreKehk {
public:
    CoreKehk(CoreSptr<CoreFrme> frame, CorePpwr* effect);    // the effect may be null
    ~CoreKehk();                                             // lets go of the keyboard
    CoreKehk(const CoreKehk&) = delete;
    CoreKehk& operator=(const CoreKehk&) = delete;

    void updte();    // takes the keyboard or lets go of it, as the display now wants

private:
    const CoreSptr<CoreFrme> frame;
    CorePpwr* const effect;
};
