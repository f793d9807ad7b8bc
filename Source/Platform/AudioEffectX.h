#pragma once

#include "AEffEditor.h"
#include "PluginInterface.h"

#include <atomic>
#include <string>

// The base of an effect: forwards the host's calls to the virtual operations below, which a subclass
// overrides. The host owns the effect, and deletes it by EffectCall::close.
class AudioEffect {
public:
    AudioEffect(HostCallback host, int programs, int parameters);
    virtual ~AudioEffect();
    AudioEffect(const AudioEffect&) = delete;
    AudioEffect& operator=(const AudioEffect&) = delete;

    AEffect* getAeffect() { return &record; }

    virtual void open() {}
    virtual void close() {}
    virtual void suspend() {}
    virtual void resume() {}
    virtual void setSampleRate(float rate) { sampleRate = rate; }
    virtual void setBlockSize(int frames) { blockSize = frames; }

    virtual void process(float**, float**, int) {}    // adds the effect's sound to the outputs
    virtual void processReplacing(float** inputs, float** outputs, int frames) = 0;
    virtual void processDoubleReplacing(double**, double**, int) {}

    virtual void setParameter(int, float) {}
    virtual float getParameter(int) { return 0; }
    // The next three write texts of up to TextRoom::parameter bytes.
    virtual void getParameterName(int, char*) {}
    virtual void getParameterDisplay(int, char*) {}
    virtual void getParameterLabel(int, char*) {}

    virtual int getProgram() { return currentProgram; }
    virtual void setProgram(int program) { currentProgram = program; }
    virtual void setProgramName(char*) {}
    virtual void getProgramName(char* name) { *name = 0; }

    // Returns the size of the state to save. The pointer receives the state's address.
    virtual int getChunk(void**, bool /*oneProgram*/) { return 0; }
    virtual int setChunk(void*, int /*size*/, bool /*oneProgram*/) { return 0; }

    // Sets the editor, but doesn't take ownership of it. If it is null, hosts show controls of their own.
    void setEditor(AEffEditor* editor);
    AEffEditor* getEditor() const { return editor; }

    virtual float getSampleRate() const { return sampleRate; }
    virtual int getBlockSize() { return blockSize; }

    // Calls setParameter, then reports the value to the host, which can record it as automation.
    void setParameterAutomated(int index, float value);

protected:
    virtual intptr_t dispatch(int call, int index, intptr_t value, void* pointer, float number);
    intptr_t askHost(int call, int index = 0, intptr_t value = 0, void* pointer = nullptr, float number = 0);

    // The following set the values that the host reads from `record`.
    void setNumInputs(int count) { record.inputs = count; }
    void setNumOutputs(int count) { record.outputs = count; }
    void setNumPrograms(int count) { record.programs = count; }
    void setNumParameters(int count) { record.parameters = count; }
    void setUniqueID(int id) { record.uniqueId = id; }
    void setInitialDelay(int samples)    // latency, which the host may read at any time
    {
        std::atomic_ref(record.initialDelay).store(samples, std::memory_order_relaxed);
    }
    void canMono(bool on = true) { setFlag(AEffect::canMono, on); }
    void canProcessReplacing(bool on = true) { setFlag(AEffect::canReplace, on); }
    void canDoubleReplacing(bool on = true) { setFlag(AEffect::canReplaceDoubles, on); }
    void programsAreChunks(bool on = true) { setFlag(AEffect::chunks, on); }
    void noTail(bool on = true) { setFlag(AEffect::silentTail, on); }

    std::atomic<float> sampleRate = 44100;    // in Hz; the host can set it from any thread
    std::atomic<int> blockSize = 1024;
    int currentProgram = 0;

private:
    void setFlag(int flag, bool on) { record.flags = on ? record.flags | flag : record.flags & ~flag; }
    static AudioEffect& of(AEffect* effect) { return *static_cast<AudioEffect*>(effect->object); }

    AEffect record;
    HostCallback host;
    AEffEditor* editor = nullptr;
};

// The base of an effect, with the operations that a later revision of the interface has added.
class AudioEffectX : public AudioEffect {
public:
    using AudioEffect::AudioEffect;

    virtual int processEvents(HostEvents*) { return 0; }
    virtual bool getProgramNameIndexed(int /*category*/, int /*index*/, char*) { return false; }
    virtual bool getInputProperties(int, void*) { return false; }
    virtual bool getOutputProperties(int, void*) { return false; }
    virtual bool setSpeakerArrangement(SpeakerArrangement* /*input*/, SpeakerArrangement* /*output*/)
    {
        return false;
    }
    virtual bool getSpeakerArrangement(SpeakerArrangement** input, SpeakerArrangement** output);
    virtual int getNumMidiInputChannels() { return 0; }
    virtual int getNumMidiOutputChannels() { return 0; }
    virtual int getGetTailSize() { return 0; }    // returns samples
    virtual bool getEffectName(char*) { return false; }
    virtual bool getVendorString(char*) { return false; }
    virtual bool getProductString(char*) { return false; }
    virtual int getVendorVersion() { return 0; }
    virtual intptr_t vendorSpecific(int, intptr_t, void*, float) { return 0; }
    virtual int canDo(char*) { return 0; }    // returns for a feature's name: 1 yes, -1 no, 0 unknown
    virtual int getPlugCategory() { return 0; }

protected:
    // Ask the host for its sample rate or block size. Store the answer, unless the host sets a new value
    // during this call.
    void updateSampleRate();
    void updateBlockSize();
    void wantEvents() { askHost(HostCall::wantEvents, 0, 1); }
    void ioChanged() { askHost(HostCall::ioChanged); }
    std::string hostName();           // returns an empty text if the host gives no name
    const TimeInfo* getTimeInfo();    // returns the host's tempo and position, or null
    int getCurrentProcessLevel() { return static_cast<int>(askHost(HostCall::processLevel)); }

    intptr_t dispatch(int call, int index, intptr_t value, void* pointer, float number) override;
};
