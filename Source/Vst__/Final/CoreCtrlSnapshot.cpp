#include "CoreCtrl.h"

using Context = CoreDdst::Context;

// Reads what the editor shows. `freshLevels` must be read before `ledPairs`, because reading it updates the
// LED pairs in the engine.
void CoreCtrl::readSnapshot()
{
    const bool slave = view->getbb(Property::isSlave);
    snapshot.lost = false;
    snapshot.displayFont = display->getfc();
    snapshot.overload = view->getbb(Property::overload);
    snapshot.bypassed = view->getbb(Property::bypassed);
    snapshot.freshLevels = view->getbb(slave ? Property::readMetersAsSlave : Property::readMeters);
    snapshot.indicator = engine->getbb(Property::packedFallback);
    for (int i = 0; i < static_cast<int>(snapshot.levels.size()); ++i) {
        snapshot.levels[i] = view->getbd(slave ? Property::levelOfSlave : Property::level, At(i));
    }

    const auto take = [](const auto& table, auto& to) {
        for (int i = 0; i < static_cast<int>(to.size()); ++i)
            to[i] = static_cast<std::decay_t<decltype(to[i])>>(table[i].value);
    };
    view->getad(Property::positionInUse, parameters);
    take(parameters, snapshot.parameters);
    restUnused();
    view->getah(Property::knobPicture, pictures);
    take(pictures, snapshot.pictures);
    view->getah(Property::controlLights, ledPairs);
    take(ledPairs, snapshot.ledPairs);

    snapshot.program = engine->getbi(Property::program);
    readProgramButtons();
    placeSelectors();

    const int followers = std::min<int>(view->getbh(Property::auxiliaries) + 4, snapshot.moreLevels.size());
    for (int i = 0; i < followers; ++i) {
        snapshot.moreLevels[i] = view->getbd(Property::followerLevel, At(i));
    }
}

// Controls that the program doesn't use are usually at 0 in the engine, and so are all controls until the
// engine has booted. The panel shows them in the middle, except those that a page of the display uses.
void CoreCtrl::restUnused()
{
    constexpr float middle = 0.5f;
    const bool boots = view->getbb(Property::booting);
    engine->getab(Property::controlIsUsed, parametersUsed);
    view->getab(Property::usesOtherBank, parametersAside);
    for (int i = 0; i < parametersUsed.size(); ++i) {
        const bool hasUse = !boots && (parametersUsed[i].value || parametersAside[i].value);
        if (float& position = snapshot.parameters[i]; !hasUse && position == 0)
            position = middle;
    }
}

void CoreCtrl::readProgramButtons()
{
    const int buttons = programs.size();
    engine->getai(Property::programForPanel, programs);
    engine->getai(Property::program, selections);
    snapshot.selectionKey =
        buttons > 0 ? programs[buttons - 1].value : engine->getbi(Property::programForPanel);

    // Program buttons can form groups. Then one button of each group is selected, and together they select
    // the program. The engine reports which buttons are selected.
    for (int i = 0; i < buttons; ++i)
        buttonDecides[i].requested = model->programButtons[i].sequenceNot < 0;
    engine->getab(Property::buttonsDecide, buttonDecides);
    for (int i = 0; i < buttons; ++i)
        buttonSelected[i].requested =
            buttonDecides[i].requested && buttonDecides[i].value && buttonPrograms->hasGroups;
    engine->getab(Property::buttonIsSelected, buttonSelected);

    for (int i = 0; i < buttons; ++i)
        snapshot.selected[i] =
            buttonSelected[i].requested ? buttonSelected[i].value : showsSelected(i, selections[i].value);
}

bool CoreCtrl::showsSelected(int button, int program) const
{
    const CoreStma::Entry& entry = buttonPrograms->entries[button];
    if (model->programButtons[button].sequenceNot >= 0)
        return program != entry.sequenceNot;
    if (entry.shift < 0)
        return program == entry.sequence;
    const int bits = static_cast<short>(program) - entry.postOffset;
    return ((bits >> entry.shift % 32) & 1) == ((entry.sequence + entry.preOffset) & 1);
}

// A control whose detents select programs is shown at the detent of the playing program, unless this program
// uses the control itself.
void CoreCtrl::placeSelectors()
{
    const auto isSelected = [this](int button) {
        const bool listed = buttonPrograms->entries[button - 1].sequence > 0;
        return listed ? snapshot.selected[button - 1] != 0 : snapshot.program == button;
    };
    for (int i = 0; i < parameters.size(); ++i) {
        const CoreSkmd::CorePrlc& slider = model->sliders[i];
        if (slider.sequence < 1 || parametersUsed[i].value || parametersAside[i].value)
            continue;
        const int detents = slider.detents();
        for (int detent = 0; detent < detents; ++detent)
            if (isSelected(slider.sequence + detent))
                snapshot.parameters[i] =
                    static_cast<float>(detent) / static_cast<float>(std::max(detents - 1, 1));
    }
}
