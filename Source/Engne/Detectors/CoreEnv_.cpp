#include "CoreEnv_.h"

#include "Levels.h"

CoreEnv_::CoreEnv_(const CoreSptr<DataSrce>& sources, CoreSptr<CoreSrce> output)
    : activation(-1, 1, sources), deactivation(-1, 1, sources), levelScale(-1, 1, sources),
      timeScale(-1, 1, sources), output(std::move(output))
{
}

void CoreEnv_::setvl()
{
    enabled = false;
    setvl({});
}

void CoreEnv_::setvl(const Settings& settings)
{
    edited = applied = settings;
    activation.setsr(settings.activationname, -1, 1);
    deactivation.setsr(settings.deactivationname, -1, 1);
    levelScale.setsr(settings.levelname, 0, 1);
    timeScale.setsr(settings.timename, 0, 1);

    enabled = enabled || activation.actve();
    restart();
}

void CoreEnv_::setrt(int newRate, int oldRate)
{
    for (UnitTime& time : edited.times)
        time = time.at(newRate, oldRate);
    rfrvl();
}

void CoreEnv_::updte(double samples)
{
    if (enabled) {
        const bool activated = activation.getvl() >= 0;
        const bool deactivated = deactivation.getvl() >= 0;
        releaseRequested = releaseRequested || (deactivated && !wasDeactivated);

        if (segment != idle)
            advance(CoreButl::toint(samples));
        if (activated && !wasActivated)
            start();

        wasActivated = activated;
        wasDeactivated = deactivated;
    }
    output->setvl(toBipolar(std::abs(level)));
}

void CoreEnv_::start()
{
    releaseRequested = false;
    position = segmentStart = segmentEnd = 0;
    segment = attack;

    if (applied.levels[0] > 0)
        level = applied.levels[0];
    startLevel = level;
    aimAt(applied.levels[1], attack);
}

void CoreEnv_::advance(int samples)
{
    position += samples;
    if (segment == sustain ? releaseRequested : position > segmentEnd)
        beginNextSegment();
    else if (segment == sustain)
        segmentEnd = position;
    if (segment == idle)
        return;

    const double span = segmentEnd - segmentStart;
    const double rest = span > 0 ? std::max((segmentEnd - position) / span, 0.0) : 0;
    level = (startLevel - targetLevel) * (curve >= 2 ? std::pow(rest, curve) : rest) + targetLevel;
}

void CoreEnv_::beginNextSegment()
{
    startLevel = targetLevel;
    segmentStart = segmentEnd;
    segment = static_cast<Segment>(segment + 1);

    switch (segment) {
    case sustain:
        segmentEnd = position;
        break;
    case release:
        aimAt(0, 3);
        break;
    case idle:
        level = 0;
        break;
    default:
        aimAt(applied.levels[segment + 1], segment);
    }
}

void CoreEnv_::aimAt(double newLevel, int timeIndex)
{
    const double scaled = applied.levelfactor * levelScale.getvl() * newLevel;
    targetLevel = std::isfinite(scaled) ? scaled : 0;
    segmentEnd += CoreButl::toint(applied.timefactor * timeScale.getvl() * applied.times[timeIndex]);
    curve = applied.curves[timeIndex];
}
