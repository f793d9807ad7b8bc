#pragma once

#include "CoreAnsx.h"
#include "CoreArrt.h"
#include "CoreBnst.h"
#include "CoreSmph.h"
#include "CoreTrsp.h"

#include <array>
#include <optional>
#include <span>
#include <vector>

// One channel between an engine and a server: its socket, and the messages that both ends exchange over it.
// They are made once and used for every exchange. The client holds three channels, the server one for each
// connection.
//
// A request is a header with its code, then a body. A read is answered by the same body with the value in it
// and an acknowledgement, a write by the acknowledgement alone.
struct CorePtlc {
    // What requests ask for. A property that the server answers itself has a code of its own (ServerCodes.h).
    enum Code : short {
        bind = 0,
        enlist = 1,
        enlistWithConsole = 2,
        leave = 3,

        processBlock = 1000,    // of an engine
        readFlag = 1001,
        writeFlag = 1002,
        readNumber = 1003,
        writeNumber = 1004,
        readLarge = 1005,
        writeLarge = 1006,
        readInteger = 1007,
        writeInteger = 1008,
        readSmall = 1009,
        writeSmall = 1010,
        readText = 1011,
        writeText = 1012,
        command = 1013,
        writeChunk = 1014,
        readChunk = 1015,
        fetchFile = 1016,
        readIntegers = 1017,    // tables
        readFlags = 1018,
        readNumbers = 1019,
        readSmalls = 1020,
        readWide = 1021,
        writeWide = 1022,

        sendImage = 7000,    // of code modules
        makeInstance = 7009,
        deleteInstance = 7010,
        loadModel = 7011,
        predict = 7012
    };

    explicit CorePtlc(const CoreSptr<CorePool>& pool);

    CoreSptr<CoreSckt> socket;
    CoreSmph lock;    // the client holds it from a request to the end of the answer
    const CoreSptr<CorePool> pool;

    CoreTrsp header;
    CoreTrsp acknowledgement;

    // The bodies of property calls: one for each type of value. A long is `large`, and crosses as 32 bits;
    // `wide` has 64.
    enum Value : short { text, integer, flag, small, large, number, trigger, wide, values };
    struct PropertySlot {
        enum { id, value, paired, index, subindex, chain };
    };
    std::array<CoreTrsp, values> properties;

    struct BlockSlot {
        enum { frames, replacing, level, tempo, doubles, channels, hostChannels, samples };
    };
    CoreTrsp block;

    struct ChunkSlot {
        enum { size, bytes, option };
    };
    CoreTrsp chunk;

    struct RegistrationSlot {
        enum { instance, folder, name };
    };
    CoreTrsp registration;

    // Many reads of one property. The tables hold values as wide as their type: int, bool, double, short.
    struct TableSlot {
        enum { id, count, chain, requested, values, indexes, subindexes };
    };
    enum Table : short { integers, flags, numbers, smalls, tables };
    std::array<CoreTrsp, tables> propertyTables;

    struct ImageSlot {
        enum { size, bytes };
    };
    CoreTrsp image;

    struct ModelSlot {
        enum { module, instance, setup, bytes = setup + 4, size };
    };
    CoreTrsp model;

    struct PredictionSlot {
        enum { module, instance, input, inputs, output, outputs, result };
    };
    CoreTrsp prediction;

    // A file can be of any size, so the message that carries it lives no longer than it is needed. The one
    // that asks for it has the usual limit.
    struct FileSlot {
        enum { path, size, bytes };
    };
    CoreTrsp fileRequest;
    CoreTrsp fileAnswer() const;

    // For the server: what the client asks, and the answer.

    struct Call {    // of a property
        int id = 0;
        std::optional<CoreBnst> pair;
        short chain = 0;
        const CoreBnst* context() const { return pair ? &*pair : nullptr; }
    };
    std::optional<Call> receives(Value type);    // nothing when no whole body came
    Call call(Value type) const;                 // of the body that came
    template <class T>
    T received(Value type) const
    {
        T value{};
        properties[type].getvl(PropertySlot::value, value);
        return value;
    }
    template <class T>
    void answers(Value type, const T& value, bool served = true)
    {
        properties[type].setvl(PropertySlot::value, value);
        answers(properties[type], served);
    }
    void answers(const CoreTrsp& body, bool served = true);
    void acknowledges(bool served = true);    // a client reports what wasn't as failed

    // What came for code modules. Nothing when its counts don't fit its contents.
    struct ModelCall {
        int module;
        long instance;
        int setup[4];
        std::string_view bytes;
    };
    struct PredictionCall {
        int module;
        long instance;
        std::span<const float> input;
        int outputs;    // the message has room for them
    };
    std::optional<std::string_view> setsd() const;    // an image
    std::optional<ModelCall> sdila() const;
    std::optional<PredictionCall> sdipa() const;
    void sdipb(std::span<const float> output, bool result, bool served = true);    // answers it

    // Rows for the channels of a block that the client didn't send.
    void* silence(int row, long bytes);

    // Any number of elements, also none.
    static std::string_view bytesOf(const CoreTrsp& message, int slot)
    {
        return {message.getrf(slot), static_cast<size_t>(message.length(slot))};
    }
    static void fill(CoreTrsp& message, int slot, const void* elements, int count)
    {
        message.resze(slot, count);
        if (count > 0)
            message.setvl(slot, elements, count);
    }

private:
    std::array<std::vector<double>, 4> silentRows;
};
