#include "EditPage.h"

namespace {

class LfoPage : public EditPage {
public:
    using EditPage::EditPage;

    void setUp(DisplayPass&) override
    {
        constexpr int labelRow = 3;
        writeLabels({{DataLclz::sClfo_minratelabel, 4, labelRow},
                     {DataLclz::sClfo_maxratelabel, 13, labelRow},
                     {DataLclz::sClfo_ratequantizelabel, 22, labelRow},
                     {DataLclz::sClfo_ratesourcelabel, 26, labelRow},
                     {DataLclz::sClfo_shapelabel, 35, labelRow},
                     {DataLclz::sClfo_phaselabel, 43, labelRow},
                     {DataLclz::sClfo_phasesourcelabel, 51, labelRow}});

        begin(units * fieldsOfUnit);
        for (int unit = 0; unit < units; ++unit)
            addUnit(unit, labelRow + 1 + unit);
    }

    void cycle(DisplayPass& pass) override
    {
        drawTitle("  EditMode: LFOs");
        drawFields(pass);
        send(fields);
        for (int unit = 0; unit < units; ++unit)
            for (Field& rate : some(unit * fieldsOfUnit, 2))    // the engine may have limited the rate
                rate.load();
        drawExit(pass);
    }

private:
    static constexpr int units = 4;
    enum { slowest, fastest, quantum, rateSource, shape, phase, phaseSource, fieldsOfUnit };

    void addUnit(int unit, int row)
    {
        const int first = unit * fieldsOfUnit;
        const At at(unit);
        desk.label("", CoreAnsx(unit + 1) + ":", 0, row);
        const Range rates{engine.getbd(Property::lfoLowestRate, at),
                          engine.getbd(Property::lfoHighestRate, at)};
        number<double>(first + slowest, {4, row, 4, DataLclz::sCunithz}, rates,
                       {Property::lfoSlowest, at, Property::setLfoSlowest});
        number<double>(first + fastest, {13, row, 4, DataLclz::sCunithz}, rates,
                       {Property::lfoFastest, at, Property::setLfoFastest});
        choice<double>(first + quantum, {22, row, 2}, DataLclz::sClfo_ratequantize,
                       {Property::lfoRateQuantum, at}, nearestQuantum);
        source(first + rateSource, {26, row, 7}, {Property::lfoRateSource, at, Property::setLfoRateSource});
        choice(first + shape, {35, row, 6}, desk.waveKeys, desk.waveKeys, {Property::lfoShape, at});
        number<double>(first + phase, {43, row, 3, DataLclz::sCunitdeg}, {0, 360}, {Property::lfoPhase, at});
        source(first + phaseSource, {51, row, 7}, {Property::lfoPhaseSource, at});
    }

    static inline const Scale<double> nearestQuantum{
        [](double value) {
            return CoreButl::getci(value, DataLclz::iClfo_ratequantize, DataLclz::sClfo_ratequantize.data(),
                                   true, false);
        },
        [](double index) { return DataLclz::sClfo_ratequantize[static_cast<int>(index)].ToDouble(); }};
};

}

std::unique_ptr<DisplayPage> lfoPage(DisplayDesk& desk)
{
    return std::make_unique<LfoPage>(desk);
}
