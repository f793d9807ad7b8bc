#include "EditorSettings.h"

EditorSettings::EditorSettings(CoreDdst& engine)
    : knobMode(engine.getbh(268)), defaultModifier(engine.getbi(331)), zoomModifier(engine.getbi(332)),
      font(engine.getbh(32)), screws(engine.getbb(304)), archiveData(engine.getbb(298)),
      tellsDisplay(!engine.getbb(338)), alternativeSkin(engine.getbs(291)), holdOff(engine.getbl(328)),
      steppedHoldOff(engine.getbl(329))
{
    constexpr double fadeShare = 0.4;
    if (const double thousandths = engine.getbd(275); thousandths > 0)
        ledSpeed = thousandths / 1000;
    if (engine.getbb(370))
        ledSpeed = 0;
    fadeStep = ledSpeed * fadeShare;
}
