#include "EditPage.h"

namespace {

class EnvelopePage : public EditPage {
public:
    using EditPage::EditPage;

    void setUp(DisplayPass&) override
    {
        nameFields();
        begin(fieldCount);
        const At at(envelope);
        source(activation, {10, 1, 7}, {Property::activationSource, at});
        source(deactivation, {30, 1, 7}, {Property::deactivationSource, at});
        addStartLevel();
        for (int segment = 1; segment < segments; ++segment)
            number<double>(levels + segment, {10, 4 + segment, 5}, {0, 1},
                           {Property::envelopeLevel, At(envelope, segment)});
        number<double>(levelAmount, {10, 8, 5}, {0, 1}, {Property::levelAmount, at});
        source(levelSource, {10, 9, 7}, {Property::levelSource, at});
        for (int segment = 0; segment < segments; ++segment)
            number<long>(times + segment, {30, 4 + segment, 7, DataLclz::sCunitms, true}, {1, 600},
                         {Property::envelopeTime, At(envelope, segment)}, millisecondsOfSamples());
        number<double>(timeAmount, {30, 8, 5}, {0, 1}, {Property::timeAmount, at});
        source(timeSource, {30, 9, 7}, {Property::timeSource, at});
        for (int segment = 0; segment < segments; ++segment)
            choice<short>(curves + segment, {40, 4 + segment, 7}, DataLclz::sCenv_curve,
                          {Property::envelopeCurve, At(envelope, segment)}, knownCurve);
    }

    void cycle(DisplayPass& pass) override
    {
        drawTitle("  EditMode: ENVs");
        drawFields(pass);
        if (send(fields))
            engine.setbv(Property::takeUpEnvelope, At(envelope));
        drawExit(pass);
        drawUnits(pass, envelope, 1);
    }

private:
    static constexpr int segments = 4;
    enum {
        activation,
        deactivation,
        levels,
        levelAmount = levels + segments,
        levelSource,
        times,
        timeAmount = times + segments,
        timeSource,
        curves,
        fieldCount = curves + segments
    };

    void nameFields()
    {
        writeLabels({{DataLclz::sCenv_activsourcelabel, 0, 1},
                     {DataLclz::sCenv_deactivsourcelabel, 20, 1},
                     {DataLclz::sCenv_levellabel, 10, 3},
                     {DataLclz::sCenv_timelabel, 30, 3},
                     {DataLclz::sCenv_curvelabel, 40, 3},
                     {DataLclz::sCenv_levelstartlabel, 0, 4},
                     {DataLclz::sCenv_levelattacklabel, 0, 5},
                     {DataLclz::sCenv_levelbreaklabel, 0, 6},
                     {DataLclz::sCenv_levelsustainlabel, 0, 7},
                     {DataLclz::sCenv_levelmodfactorlabel, 0, 8},
                     {DataLclz::sCenv_levelmodsourcelabel, 0, 9},
                     {DataLclz::sCenv_attacklabel, 20, 4},
                     {DataLclz::sCenv_decaylabel, 20, 5},
                     {DataLclz::sCenv_slopelabel, 20, 6},
                     {DataLclz::sCenv_releaselabel, 20, 7},
                     {DataLclz::sCenv_modfactorlabel, 20, 8},
                     {DataLclz::sCenv_modsourcelabel, 20, 9}});
    }

    // Adds the field for the start level. At 0 or "JOIN" (sCenv_attacksmooth), the envelope starts from its
    // present level.
    void addStartLevel()
    {
        add<double>(
            levels, {10, 4, 5}, {}, {Property::envelopeLevel, At(envelope, 0)},
            [](CoreDstx& selector, double level) {
                selector.setel(DataLclz::sCenv_attacksmooth, 0, 1, level < 0, 0, std::max(level, 0.0));
            },
            [](const CoreDstx& selector) { return selector.isrng() ? selector.getvl() : -1.0; });
    }

    static inline const Scale<short> knownCurve{
        [](short curve) { return curve < DataLclz::iCenv_curve ? curve : 0; },
        [](double shown) { return static_cast<short>(shown); }};

    int envelope = 0;
};

}

std::unique_ptr<DisplayPage> envelopePage(DisplayDesk& desk)
{
    return std::make_unique<EnvelopePage>(desk);
}
