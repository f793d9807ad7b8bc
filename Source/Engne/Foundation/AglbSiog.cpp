#include "AglbSiog.h"

#include <mutex>

CoreSptr<AglbSiog> AglbSiog::get__()
{
    static std::mutex lock;
    static std::weak_ptr<AglbSiog> shared;
    std::lock_guard hold(lock);
    CoreSptr<AglbSiog> held = shared.lock();
    if (!held)
        shared = held = std::make_shared<AglbSiog>();
    return held;
}
