#include "CorePtlc.h"

#include <limits>

namespace {

using enum CoreTrsp::Type;

constexpr int largeLimit = 64 * 1024 * 1024;    // most bytes of a state, code image, model or prediction

CoreTrsp message(const CoreSptr<CorePool>& pool, std::initializer_list<short> fields,
                 int limit = CoreTrsp::usualLimit)
{
    CoreTrsp made(pool, limit);
    for (const short type : fields)
        made.addty(type);
    return made;
}

// Returns as many elements of a field as the message says in `countField`, or nothing if the field has fewer.
std::optional<std::string_view> fitting(const CoreTrsp& message, int field, int countField, int width = 1)
{
    int count = -1;
    message.getvl(countField, count);
    const std::string_view bytes = CorePtlc::bytesOf(message, field);
    if (count < 0 || static_cast<size_t>(count) > bytes.size() / width)
        return {};
    return bytes.substr(0, static_cast<size_t>(count) * width);
}

CoreTrsp property(const CoreSptr<CorePool>& pool, short type)
{
    return message(pool, {ints, type, bools, ints, ints, shorts});
}

CoreTrsp table(const CoreSptr<CorePool>& pool, short type)
{
    return message(pool, {ints, ints, shorts, bools, type, ints, ints});
}

}

CorePtlc::CorePtlc(const CoreSptr<CorePool>& pool)
    : pool(pool), header(message(pool, {shorts})), acknowledgement(message(pool, {ints})),
      properties{property(pool, CoreTrsp::text), property(pool, ints),  property(pool, bools),
                 property(pool, shorts),         property(pool, ints),    // `large` is sent as 32-bit ints
                 property(pool, doubles),        property(pool, bools), property(pool, longs)},
      block(message(pool,
                    {ints, bools, shorts, doubles, bools, shorts, shorts, floats, floats, floats, floats})),
      chunk(message(pool, {ints, bytes, bools}, largeLimit)),
      registration(message(pool, {ints, CoreTrsp::text, CoreTrsp::text})),
      propertyTables{table(pool, ints), table(pool, bools), table(pool, doubles), table(pool, shorts)},
      image(message(pool, {ints, bytes}, largeLimit)),
      model(message(pool, {ints, longs, ints, ints, ints, ints, bytes, ints}, largeLimit)),
      prediction(message(pool, {ints, longs, floats, ints, floats, ints, bools}, largeLimit)),
      fileRequest(message(pool, {CoreTrsp::text, ints, bytes}))
{
}

CoreTrsp CorePtlc::fileAnswer() const
{
    return message(pool, {CoreTrsp::text, ints, bytes}, std::numeric_limits<int>::max());
}

std::optional<CorePtlc::Call> CorePtlc::receives(Value type)
{
    return properties[type].recve(*socket) ? std::optional(call(type)) : std::nullopt;
}

CorePtlc::Call CorePtlc::call(Value type) const
{
    const CoreTrsp& body = properties[type];
    Call call;
    bool paired = false;
    body.getvl(PropertyField::id, call.id);
    body.getvl(PropertyField::chain, call.chain);
    body.getvl(PropertyField::paired, paired);
    if (paired) {
        CoreBnst& pair = call.pair.emplace(-1, -1);
        body.getvl(PropertyField::index, pair.index);
        body.getvl(PropertyField::subindex, pair.subindex);
    }
    return call;
}

void CorePtlc::answers(const CoreTrsp& body, bool served)
{
    body.send_(*socket);
    acknowledges(served);
}

void CorePtlc::acknowledges(bool served)
{
    if (served) {
        acknowledgement.setak(*socket);
    } else {
        acknowledgement.setvl(0, 0);
        acknowledgement.sendf(*socket);
    }
}

std::optional<std::string_view> CorePtlc::setsd() const
{
    return fitting(image, ImageField::bytes, ImageField::size);
}

std::optional<CorePtlc::ModelCall> CorePtlc::sdila() const
{
    const auto bytes = fitting(model, ModelField::bytes, ModelField::size);
    if (!bytes)
        return {};
    ModelCall call{.bytes = *bytes};
    model.getvl(ModelField::module, call.module);
    model.getvl(ModelField::instance, call.instance);
    for (int i = 0; i < 4; ++i)
        model.getvl(ModelField::setup + i, call.setup[i]);
    return call;
}

std::optional<CorePtlc::PredictionCall> CorePtlc::sdipa() const
{
    const auto input = fitting(prediction, PredictionField::input, PredictionField::inputs, sizeof(float));
    int outputs = -1;
    prediction.getvl(PredictionField::outputs, outputs);
    if (!input || outputs < 0 || outputs > largeLimit / int{sizeof(float)})
        return {};
    PredictionCall call{
        .input = {reinterpret_cast<const float*>(input->data()), input->size() / sizeof(float)},
        .outputs = outputs};
    prediction.getvl(PredictionField::module, call.module);
    prediction.getvl(PredictionField::instance, call.instance);
    return call;
}

void CorePtlc::sdipb(std::span<const float> output, bool result, bool served)
{
    fill(prediction, PredictionField::output, output.data(), static_cast<int>(output.size()));
    prediction.setvl(PredictionField::result, result);
    answers(prediction, served);
}

void* CorePtlc::silence(int row, long bytes)
{
    std::vector<double>& samples = silentRows[row];
    samples.assign((bytes + sizeof(double) - 1) / sizeof(double), 0);
    return samples.data();
}
