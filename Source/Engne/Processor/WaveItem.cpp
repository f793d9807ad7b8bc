#include "WaveItem.h"

#include "CoreButl.h"
#include "CoreCnvl.h"
#include "CoreWavs.h"
#include "CoreWvfr.h"

std::vector<CoreAnsx> WaveItem::namesIn(const CoreFsys& archive)
{
    std::vector<CoreAnsx> names;
    archive.getsu(names);
    std::erase_if(names, [](const CoreAnsx& name) { return CoreButl::getfx(name) != CoreButl::sCextwav; });
    return names;
}

WaveItem::WaveItem(const CoreSptr<CoreFsys>& archive, const CoreAnsx& name, int newRate)
    : archive(archive), name(name)
{
    try {
        read(newRate);
    } catch (const CoreAnsx& failure) {
        throw failure == "" ? "NO SOUND " + name : failure;
    }
}

void WaveItem::read(int newRate)
{
    CoreWvfr reader(archive);
    reader.setfr(newRate);
    reader.open_(name, true);
    channels = reader.getca();
    doubles = reader.isdbl();
    fileRate = reader.getrr();
    rate = reader.getrt();
    samples = StereoBuffer(archive->getpl(), std::max(reader.getdr(false), reader.getdw()));
    const Stereo to = samples;
    frames = reader.getdt(reader.getdr(false), to.left, to.right);
    if (rate != fileRate)    // keeps the loudness: with more samples, a response gets louder
        CoreCnvl::adj_1(samples, frames, static_cast<double>(fileRate) / rate);
}

void WaveItem::replace(int newRate, long newFrames, Stereo newSamples) const
{
    CoreWavs image(channels, newRate, newFrames, doubles, false);
    image.setdt(newFrames, newSamples.left, newSamples.right);
    std::string bytes(image.getmd(), '\0');
    image.wrtmm(bytes.data());

    bool made;
    const int item = archive->crtit(made, name);
    archive->setit(item, bytes.data(), static_cast<long>(bytes.size()));
    archive->setcr(item, true);
}
