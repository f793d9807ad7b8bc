#include "Exchange.h"

// Files and code modules

bool EngineLink::getfc(const CoreAnsx& path, std::string& content)
{
    using Field = CorePtlc::FileField;
    return attempt(
        [&] {
            Exchange exchange(*this, general);
            CoreTrsp& request = exchange.channel.fileRequest;
            CoreTrsp answer = exchange.channel.fileAnswer();
            request.setvl(Field::path, path);
            if (!exchange.asks(CorePtlc::fetchFile, request) || !exchange.hears(answer))
                return false;
            exchange.awaitsAcknowledgement("getfc");
            content = CorePtlc::bytesOf(answer, Field::bytes);
            return !content.empty();
        },
        false);
}

int EngineLink::setsd(const char* bytes, int size)
{
    using Field = CorePtlc::ImageField;
    return attempt(
        [&] {
            Exchange exchange(*this, general);
            CoreTrsp& image = exchange.channel.image;
            CoreTrsp& answer = exchange.channel.properties[CorePtlc::integer];
            int module = -1;
            image.setvl(Field::size, size);
            image.setvl(Field::bytes, bytes, size);
            if (!exchange.asks(CorePtlc::sendImage, image) || !exchange.hears(answer))
                return module;
            answer.getvl(CorePtlc::PropertyField::value, module);
            exchange.awaitsAcknowledgement("setsd");
            return module;
        },
        -1);
}

void EngineLink::release(int module)
{
    attempt([&] { return getbb(Property::releaseModule, At(module)); }, false);
}

bool EngineLink::binds(int module, int entry)
{
    return attempt([&] { return getbb(Property::moduleHasEntry, At(module, entry)); }, false);
}

int EngineLink::versn(int module)
{
    return attempt([&] { return getbi(Property::moduleVersion, At(module)); }, 0);
}

long EngineLink::newi4(int module)
{
    return attempt([&] { return getba(Property::moduleInstance, At(module)); }, 0L);
}

void EngineLink::deli4(int module, long instance)
{
    attempt([&] { return setba(Property::moduleInstance, instance, At(module)), true; }, false);
}

bool EngineLink::sdilo(int module, long instance, const int (&setup)[4], const char* bytes, int size)
{
    using Field = CorePtlc::ModelField;
    return attempt(
        [&] {
            Exchange exchange(*this, general);
            CoreTrsp& model = exchange.channel.model;
            CoreTrsp& answer = exchange.channel.properties[CorePtlc::flag];
            bool loaded = false;
            model.setvl(Field::module, module);
            model.setvl(Field::instance, instance);
            for (int i = 0; i < 4; ++i)
                model.setvl(Field::setup + i, setup[i]);
            CorePtlc::fill(model, Field::bytes, bytes, size);
            model.setvl(Field::size, size);
            if (!exchange.asks(CorePtlc::loadModel, model) || !exchange.hears(answer))
                return loaded;
            answer.getvl(CorePtlc::PropertyField::value, loaded);
            exchange.awaitsAcknowledgement("sdilo");
            return loaded;
        },
        false);
}

bool EngineLink::sdipr(int module, long instance, const float* input, int inputs, float* output, int outputs)
{
    using Field = CorePtlc::PredictionField;
    return attempt(
        [&] {
            Exchange exchange(*this, general);
            CoreTrsp& prediction = exchange.channel.prediction;
            bool predicted = false;
            prediction.setvl(Field::module, module);
            prediction.setvl(Field::instance, instance);
            CorePtlc::fill(prediction, Field::input, input, inputs);
            prediction.setvl(Field::inputs, inputs);
            prediction.setvl(Field::outputs, outputs);
            if (!exchange.asks(CorePtlc::predict, prediction) || !exchange.hears(prediction))
                return predicted;
            prediction.getvl(Field::output, output, outputs * int{sizeof(float)});
            prediction.getvl(Field::result, predicted);
            exchange.awaitsAcknowledgement("sdipr");
            return predicted;
        },
        false);
}
