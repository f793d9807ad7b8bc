#include "MeasuredDevice.h"

#include "CoreXml_.h"

MeasuredDevice::MeasuredDevice(const CoreAnsx& path)
{
    CoreXml_ document;
    const CoreNode* root = document.getff(path);
    const CoreNode* device = root ? root->getcd("DEVICE") : nullptr;
    if (!device)
        throw path + " describes no device";

    const CoreNode* keys = device->getcd("TONE");
    const auto take = [&keys](const char* name, auto& value) { value = CoreNode::gtnl_(keys, name, value); };
    take("TYPE", tone.tonetype);
    take("RATE", tone.rate);
    take("PERIOD", tone.period);
    take("LENGTH", tone.tonelength);
    take("PAUSE", tone.pause);
    take("LEVELS", tone.levels);
    take("LEVELSTEP", tone.levelstep);
    take("STARTLEVEL", tone.startlevel);
    take("SECONDLENGTH", tone.secondlength);
    take("SECONDOFFSET", tone.secondoffset);
    tone.release = tone.secondlength > 0;

    tone.holdtimes.init_(keys ? keys->getcc("HOLDTIME") : 0);
    for (int i = 0; double& time : tone.holdtimes)
        time = keys->getls("HOLDTIME", i++).ToDouble();
    tone.holdseries = !tone.release || !tone.holdtimes.empty();

    keys = device->getcd("MODEL");
    take("EXP", model.exptype);
    take("SEGMENTS", model.segments);
    take("SPLIT", model.splitmode);
}
