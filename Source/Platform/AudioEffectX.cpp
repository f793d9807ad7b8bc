/*
 * Connects the plain function pointers that a host calls to the virtual operations of an effect
 * object. Each entry point finds the object through the record that the host passes. Numbered
 * calls go through dispatch: AudioEffectX tries its own first and leaves the rest to AudioEffect,
 * which turns to the editor last. Requests in the other direction go through askHost.
 */
#include "AudioEffectX.h"

AudioEffect::AudioEffect(HostCallback host, int programs, int parameters) : host(host)
{
    // The host passes only the record's address with a call, and `of` gets back to the effect
    // through this pointer.
    record.object = this;
    record.programs = programs;
    record.parameters = parameters;
    record.dispatcher = [](AEffect* effect, int32_t call, int32_t index, intptr_t value, void* pointer,
                           float number) -> intptr_t {
        if (call != EffectCall::close)
            return of(effect).dispatch(call, index, value, pointer, number);
        // Close is handled here and not in dispatch, because it ends the object. close() runs
        // while the subclass is still whole; the delete then frees the record too, so the host
        // mustn't use it again. The effect must have been created with new.
        of(effect).close();
        delete &of(effect);
        return 1;
    };
    record.process = [](AEffect* effect, float** inputs, float** outputs, int32_t frames) {
        of(effect).process(inputs, outputs, frames);
    };
    record.processReplacing = [](AEffect* effect, float** inputs, float** outputs, int32_t frames) {
        of(effect).processReplacing(inputs, outputs, frames);
    };
    record.processDoubleReplacing = [](AEffect* effect, double** inputs, double** outputs, int32_t frames) {
        of(effect).processDoubleReplacing(inputs, outputs, frames);
    };
    record.setParameter = [](AEffect* effect, int32_t index, float value) {
        of(effect).setParameter(index, value);
    };
    record.getParameter = [](AEffect* effect, int32_t index) { return of(effect).getParameter(index); };
}

AudioEffect::~AudioEffect() = default;

void AudioEffect::setEditor(AEffEditor* newEditor)
{
    editor = newEditor;
    setFlag(AEffect::hasEditor, editor != nullptr);
}

void AudioEffect::setParameterAutomated(int index, float value)
{
    // The effect takes the value before the host hears of it, so a host that calls getParameter in
    // response can get the new one.
    setParameter(index, value);
    askHost(HostCall::automate, index, 0, nullptr, value);
}

intptr_t AudioEffect::askHost(int call, int index, intptr_t value, void* pointer, float number)
{
    // Without a callback, each request gives 0, which updateSampleRate and updateBlockSize take as
    // no answer.
    return host ? host(&record, call, index, value, pointer, number) : 0;
}

intptr_t AudioEffect::dispatch(int call, int index, intptr_t value, void* pointer, float number)
{
    const auto text = static_cast<char*>(pointer);

    switch (call) {
    case EffectCall::open:
        open();
        return 0;
    case EffectCall::setProgram:
        setProgram(static_cast<int>(value));
        return 0;
    case EffectCall::getProgram:
        return getProgram();
    case EffectCall::setProgramName:
        setProgramName(text);
        return 0;
    case EffectCall::getProgramName:
        getProgramName(text);
        return 0;
    case EffectCall::parameterLabel:
        getParameterLabel(index, text);
        return 0;
    case EffectCall::parameterDisplay:
        getParameterDisplay(index, text);
        return 0;
    case EffectCall::parameterName:
        getParameterName(index, text);
        return 0;
    case EffectCall::setSampleRate:
        setSampleRate(number);
        return 0;
    case EffectCall::setBlockSize:
        setBlockSize(static_cast<int>(value));
        return 0;
    case EffectCall::switchOn:
        // Any value other than 0 switches the effect on.
        value ? resume() : suspend();
        return 0;
    case EffectCall::getChunk:
        return getChunk(static_cast<void**>(pointer), index != 0);
    case EffectCall::setChunk:
        return setChunk(pointer, static_cast<int>(value), index != 0);
    }

    // A call that gets this far is for the editor or unknown. Without an editor, both give 0.
    if (!editor)
        return 0;
    switch (call) {
    case EffectCall::editorRectangle:
        return editor->getRect(static_cast<ERect**>(pointer));
    case EffectCall::editorOpen:
        return editor->open(pointer);
    case EffectCall::editorClose:
        editor->close();
        return 0;
    case EffectCall::editorIdle:
        editor->idle();
        return 0;
    case EffectCall::knobMode:
        return editor->setKnobMode(static_cast<int>(value));
    }
    return 0;
}

intptr_t AudioEffectX::dispatch(int call, int index, intptr_t value, void* pointer, float number)
{
    const auto text = static_cast<char*>(pointer);

    switch (call) {
    case EffectCall::events:
        return processEvents(static_cast<HostEvents*>(pointer));
    case EffectCall::canBeAutomated:
        return 1;
    case EffectCall::programNameIndexed:
        return getProgramNameIndexed(static_cast<int>(value), index, text);
    case EffectCall::inputProperties:
        return getInputProperties(index, pointer);
    case EffectCall::outputProperties:
        return getOutputProperties(index, pointer);
    case EffectCall::category:
        return getPlugCategory();
    case EffectCall::setSpeakers:
        // The input arrangement arrives as an address inside the integer `value`, since a call has
        // only one pointer argument.
        return setSpeakerArrangement(reinterpret_cast<SpeakerArrangement*>(value),
                                     static_cast<SpeakerArrangement*>(pointer));
    case EffectCall::getSpeakers:
        return getSpeakerArrangement(reinterpret_cast<SpeakerArrangement**>(value),
                                     static_cast<SpeakerArrangement**>(pointer));
    case EffectCall::effectName:
        return getEffectName(text);
    case EffectCall::vendorName:
        return getVendorString(text);
    case EffectCall::productName:
        return getProductString(text);
    case EffectCall::vendorVersion:
        return getVendorVersion();
    case EffectCall::vendorSpecific:
        return vendorSpecific(index, value, pointer, number);
    case EffectCall::canDo:
        return canDo(text);
    case EffectCall::tailSize:
        return getGetTailSize();
    case EffectCall::interfaceVersion:
        return 2400;
    case EffectCall::midiInputs:
        return getNumMidiInputChannels();
    case EffectCall::midiOutputs:
        return getNumMidiOutputChannels();
    }
    return AudioEffect::dispatch(call, index, value, pointer, number);
}

bool AudioEffectX::getSpeakerArrangement(SpeakerArrangement** input, SpeakerArrangement** output)
{
    // Either address may be null. Where one is given, it receives null, so the host doesn't read
    // an unset pointer after the answer false.
    if (input)
        *input = nullptr;
    if (output)
        *output = nullptr;
    return false;
}

void AudioEffectX::updateSampleRate()
{
    // Has to be read before the host is asked. If 44100 is read here and setSampleRate stores
    // 96000 during the call, the exchange fails and 96000 stays, even if the host answers 48000.
    float known = sampleRate;
    // The answer is a whole number, and 0 or less keeps the present rate. The exchange bypasses
    // setSampleRate, so a subclass's override doesn't run.
    if (const auto rate = askHost(HostCall::sampleRate); rate > 0)
        sampleRate.compare_exchange_strong(known, static_cast<float>(rate));
}

void AudioEffectX::updateBlockSize()
{
    // As in updateSampleRate, the exchange succeeds only while the value read here is still the
    // stored one.
    int known = blockSize;
    if (const auto frames = askHost(HostCall::blockSize); frames > 0)
        blockSize.compare_exchange_strong(known, static_cast<int>(frames));
}

std::string AudioEffectX::hostName()
{
    char name[256] = {};    // longer than TextRoom::product, for hosts that write more
    // If the host writes nothing, the zeros in the buffer make the result empty.
    askHost(HostCall::productName, 0, 0, name);
    return name;
}

const TimeInfo* AudioEffectX::getTimeInfo()
{
    // The host returns the record's address as an integer. An answer of 0 becomes null, so callers
    // have to check the pointer before they use it.
    return reinterpret_cast<const TimeInfo*>(askHost(HostCall::timeInfo, 0, HostCall::timeInfoTempo));
}
