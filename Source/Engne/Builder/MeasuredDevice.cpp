#include "MeasuredDevice.h"

#include "CoreXml_.h"

MeasuredDevice::MeasuredDevice(const CoreAnsx& path)
{
    CoreXml_ document;
    const CoreNode* root = document.getff(path);
    const CoreNode* device = root ? root->getcd("DEVICE") : nullptr;
    if (!device)
        throw path + " describes no device";
    const auto take = [](const CoreNode* from, const char* name, auto& value) {
        value = CoreNode::gtnl_(from, name, value);
    };

    const CoreNode* keys = device->getcd("TONE");
    take(keys, "TYPE", tone.tonetype);
    take(keys, "RATE", tone.rate);
    take(keys, "PERIOD", tone.period);
    take(keys, "LENGTH", tone.tonelength);
    take(keys, "PAUSE", tone.pause);
    take(keys, "LEVELS", tone.levels);
    take(keys, "LEVELSTEP", tone.levelstep);
    take(keys, "STARTLEVEL", tone.startlevel);
    take(keys, "SECONDLENGTH", tone.secondlength);
    take(keys, "SECONDOFFSET", tone.secondoffset);
    tone.release = tone.secondlength > 0;
    if (const int count = keys ? keys->getcc("HOLDTIME") : 0; count > 0) {
        tone.holdseries = true;
        tone.holdtimes.init_(count);
        for (int i = 0; i < count; ++i)
            tone.holdtimes[i] = keys->getls("HOLDTIME", i).ToDouble();
    }

    keys = device->getcd("MODEL");
    take(keys, "EXP", model.exptype);
    take(keys, "SPLIT", model.splitmode);
    take(keys, "SEGMENTS", model.segments);
    tone.holdseries |= model.splitmode;
}
