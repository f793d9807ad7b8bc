#include "EditorSettings.h"

EditorSettings::EditorSettings(CoreDdst& engine)
    : knobMode(engine.getbh(Property::knobMode)), defaultModifier(engine.getbi(Property::defaultModifier)),
      zoomModifier(engine.getbi(Property::zoomModifier)), font(engine.getbh(Property::font)),
      screws(engine.getbb(Property::hasSkinBody)), archiveData(engine.getbb(Property::archiveData)),
      tellsDisplay(!engine.getbb(Property::parametersTellDisplay)),
      alternativeSkin(engine.getbs(Property::alternateSkin)), holdOff(engine.getbl(Property::holdOff)),
      detentHoldOff(engine.getbl(Property::detentHoldOff))
{
    constexpr double fadeShare = 0.4;
    if (const double thousandths = engine.getbd(Property::ledSpeed); thousandths > 0)
        ledSpeed = thousandths / 1000;
    if (engine.getbb(Property::ledSpeedOff))
        ledSpeed = 0;
    fadeStep = ledSpeed * fadeShare;
}
