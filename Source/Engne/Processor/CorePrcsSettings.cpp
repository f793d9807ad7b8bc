#include "CorePrcs.h"

#include <algorithm>

bool CorePrcs::savem()
{
    std::lock_guard hold(boot.lock);    // that writes them, too
    return !broken && storeSettings();
}

bool CorePrcs::storeSettings()
{
    chgms();
    return setup.document.settf(setup.path, true);
}

void CorePrcs::chgms()
{
    std::lock_guard hold(settingsLock);
    const auto put = [this](const CoreAnsx& key, const CoreAnsx& value, bool replace = true) {
        setup.document.pappr({"MASTER", key}, value, replace);
    };
    const auto set = [&](const CoreAnsx& key, auto value) { put(key, presentNumber(CoreAnsx(value))); };
    const auto flag = [&](const CoreAnsx& key, bool on) { set(key, int{on}); };

    setup.document.pdltr({"MASTER", "ALTERNATIVEDATAPATH"});
    for (const CoreAnsx& path : sources.moreDataPaths.all__()) {
        const auto known =
            std::ranges::find(setup.alternativeDataPaths, path, &ProcessorSetup::DataPath::path);
        put("ALTERNATIVEDATAPATH", known == setup.alternativeDataPaths.end() ? path : known->written, false);
    }

    set("METERTYPE", setup.meterType);
    set("OTIMED", setup.directEngine);
    set("OFREQD", setup.blockEngine);
    set("PROGRAMRATE", setup.programRate);
    set("EXPORTAUDIOQUALITY", setup.exportAudioQuality);
    set("FORCEOFFSET", setup.forcedOffset);
    set("LTIMED", setup.directLimit);
    set("LFREQD", setup.blockLimit);
    set("GUIRATE", setup.guiRate);
    set("HDIM", setup.sections);
    set("BPMDEFAULT", std::floor(tempo * 1000));
    set("AHEADLENGTH", setup.aheadLength);
    flag("SCANBOOT", setup.scanAtBoot);
    flag("AUTOTHREAD", setup.autoThread);
    flag("FASTBOOT", setup.fastBoot);
    set("RATECONVERSION", setup.rateConversion);
    set("FONTCOLOUR", setup.fontColour);
    put("SKINNAME", setup.skinName);
    flag("NODROP", setup.noDrop);
    set("LOADERPRIORITY", setup.loaderPriority);
    flag("MODE", setup.mode);
    set("DSPBUFFER", setup.configuredDspBuffer);

    for (int slider = 0; slider < CoreMidi::sliders; ++slider) {
        const CoreMidi::MIDISLIDERINFO binding = midi.getms(slider);
        set(CoreAnsx("MIDISTSMIX") + (slider + 1), binding.type);
        set(CoreAnsx("MIDICTRMIX") + (slider + 1), binding.number);
    }
}
