#pragma once

#include "CoreFrme.h"
#include "CoreSptr.h"

// Sends typed keys to the character display while the display asks for keys. Exists while the window is open.
class CoreKehk {
public:
    CoreKehk(CoreSptr<CoreFrme> frame, CorePpwr* instance);    // the instance may be null
    ~CoreKehk();                                               // ends typing, and releases the keyboard
    CoreKehk(const CoreKehk&) = delete;
    CoreKehk& operator=(const CoreKehk&) = delete;

    void updte();    // captures or releases the keyboard, as the display requests

private:
    const CoreSptr<CoreFrme> frame;
    CorePpwr* const instance;
};
