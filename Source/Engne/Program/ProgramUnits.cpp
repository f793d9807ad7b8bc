#include "ProgramUnits.h"

namespace {

// Returns an array of units. `make` creates each unit from its number, which counts from 1.
template <size_t count, class Make>
auto numbered(Make make)
{
    return [&]<size_t... index>(std::index_sequence<index...>)
    {
        return std::array<decltype(make(1)), count>{{make(static_cast<int>(index) + 1)...}};
    }
    (std::make_index_sequence<count>());
}

ProgramUnits::Trim trim(const CoreSptr<DataSrce>& sources)
{
    const CoreParm unbound(0, 1, sources);
    return {unbound, unbound, {unbound, unbound}};
}

CoreIfce::Settings controlSettings(int number, const ProgramUnits::Services& services,
                                   const DataSrce& sources, bool ninthMix, bool tenthMix)
{
    const bool ninth = number == 9, tenth = number == 10;
    if ((ninth && !ninthMix) || (tenth && !tenthMix))
        return {.minimum = 0,
                .maximum = 1,
                .hasTop = false,
                .label = ninth ? "Gain in" : "Gain out",
                .unit = "dB",
                .source = sources.getsc(ninth ? "GAININ" : "GAINOUT"),
                .value = 1};

    // Only mix controls 1 to 10 have a source of their own. The others get "OFF".
    CoreIfce::Settings mix{.label = CoreAnsx("Mix ") + number,
                           .source = sources.getsc(CoreAnsx("MIX") + number),
                           .blink = services.blink};
    if (ninth || tenth)
        mix.heldPosition = 0.5;
    return mix;
}

}

ProgramUnits::ProgramUnits(const Services& services, bool ninthMix, bool tenthMix)
    : lfos(numbered<4>([&](int n) {
          return CoreLfo_(sources, sources->getsc(CoreAnsx("LFO") + n),
                          sources->getsc(CoreAnsx("RATELFO") + n));
      })),
      functions(numbered<24>([&](int n) { return CoreFun_(CoreAnsx("FUN") + n, sources); })),
      rawFunctions(numbered<5>([&](int n) { return CoreRfun(CoreAnsx("RAWFUN") + n, sources); })),
      displayed(
          numbered<16>([&](int n) { return std::make_shared<CorePrm_>(CoreAnsx("PRM") + n, sources); })),
      followers(numbered<8>([&](int n) {
          const auto output = [&](const char* family) {
              const CoreAnsx key = CoreAnsx(family) + n;
              // Only followers 1 to 5 have the sources EAT, ERT and ECT. The others get unused sources.
              return sources->isact(key) ? sources->getsc(key) : std::make_shared<CoreSrce>(key);
          };
          return CoreEnvf(services.pool, sources,
                          {output("EVF"), output("EAT"), output("ERT"), output("ECT")});
      })),
      dynamics(numbered<2>([&](int n) { return CoreDynm(sources, sources->getsc(CoreAnsx("DNM") + n)); })),
      envelopes(numbered<2>([&](int n) { return CoreEnv_(sources, sources->getsc(CoreAnsx("ENV") + n)); })),
      connections(numbered<4>([&](int) { return CoreConn(sources, services.syncSlots); })), clipper(sources),
      inputClipper(sources), blenders(numbered<8>([&](int) { return CoreBfun(sources); })),
      inputBlenders(numbered<8>([&](int) { return CoreBfun(sources); })),
      delayer(services.pool, sources, sources->getsc("DELAYER1")), controls(numbered<128>([&](int n) {
          return CoreIfce(controlSettings(n, services, *sources, ninthMix, tenthMix));
      })),
      auxiliaries(numbered<16>([&](int) { return CoreParm(0, 1, sources); })), feedback(0, 1, sources),
      dry(0, 1, sources), lookAhead(0, 1, sources), inputTrim(trim(sources)), outputTrim(trim(sources))
{
    sources->zero_();
}
