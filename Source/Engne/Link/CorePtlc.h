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

// A channel between a client and a server: a socket, and the messages that both ends send over this socket.
// Most messages are created once, and reused.
//
// A property request is a header with a code, then a body. The answer to a read is the same body with the
// value in it, then an acknowledgement. The answer to a write is only the acknowledgement.
struct CorePtlc {
    // Codes of the requests. A property that the server itself answers has a code of its own (ServerCodes.h).
    enum Code : short {
        bind = 0,
        enlist = 1,
        enlistWithConsole = 2,
        leave = 3,

        processBlock = 1000,    // requests to an engine begin here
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
        readIntegers = 1017,    // first of four requests that read tables
        readFlags = 1018,
        readNumbers = 1019,
        readSmalls = 1020,
        readWide = 1021,
        writeWide = 1022,

        sendImage = 7000,    // requests to code modules begin here
        makeInstance = 7009,
        deleteInstance = 7010,
        loadModel = 7011,
        predict = 7012
    };

    explicit CorePtlc(const CoreSptr<CorePool>& pool);

    CoreSptr<CoreSckt> socket;
    CoreSmph lock;    // held by the client while it sends a request and awaits the answer
    const CoreSptr<CorePool> pool;

    CoreTrsp header;
    CoreTrsp acknowledgement;

    // The bodies of property requests, one for each type of value. A `large` value is a long that is sent as
    // 32 bits; a `wide` value is a long that is sent as 64 bits.
    enum Value : short { text, integer, flag, small, large, number, trigger, wide, values };
    struct PropertyField {
        enum { id, value, paired, index, subindex, chain };
    };
    std::array<CoreTrsp, values> properties;

    struct BlockField {
        enum { frames, replacing, level, tempo, doubles, channels, hostChannels, samples };
    };
    CoreTrsp block;

    struct ChunkField {
        enum { size, bytes, option };
    };
    CoreTrsp chunk;

    struct RegistrationField {
        enum { instance, folder, name };
    };
    CoreTrsp registration;

    // Fields of a request that reads one property for many contexts at once. The values are ints, bools,
    // doubles or shorts, as the table's type says.
    struct TableField {
        enum { id, count, chain, requested, values, indexes, subindexes };
    };
    enum Table : short { integers, flags, numbers, smalls, tables };
    std::array<CoreTrsp, tables> propertyTables;

    struct ImageField {
        enum { size, bytes };
    };
    CoreTrsp image;

    struct ModelField {
        enum { module, instance, setup, bytes = setup + 4, size };
    };
    CoreTrsp model;

    struct PredictionField {
        enum { module, instance, input, inputs, output, outputs, result };
    };
    CoreTrsp prediction;

    // A file can have any size, so the message that carries it is made for each transfer.
    struct FileField {
        enum { path, size, bytes };
    };
    CoreTrsp fileRequest;
    CoreTrsp fileAnswer() const;

    // The operations from `receives` to `silence` are for the server: they read requests and answer them.

    struct Call {    // the property that a request reads or writes
        int id = 0;
        std::optional<CoreBnst> pair;
        short chain = 0;
        const CoreBnst* context() const { return pair ? &*pair : nullptr; }
    };
    std::optional<Call> receives(Value type);    // receives a request's body; returns nothing if that failed
    Call call(Value type) const;                 // returns the property named in the last received body
    template <class T>
    T received(Value type) const
    {
        T value{};
        properties[type].getvl(PropertyField::value, value);
        return value;
    }
    template <class T>
    void answers(Value type, const T& value, bool served = true)
    {
        properties[type].setvl(PropertyField::value, value);
        answers(properties[type], served);
    }
    void answers(const CoreTrsp& body, bool served = true);
    void acknowledges(bool served = true);    // `served`: whether the request has succeeded

    // Requests to code modules. setsd, sdila and sdipa return nothing if a request has wrong sizes.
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
        int outputs;    // number of values to predict
    };
    std::optional<std::string_view> setsd() const;    // returns the received binary of a code module
    std::optional<ModelCall> sdila() const;           // returns a request to load a model
    std::optional<PredictionCall> sdipa() const;      // returns a request to predict
    void sdipb(std::span<const float> output, bool result, bool served = true);    // sends the prediction

    // Returns `bytes` zeros for the audio channel `row`, which the client didn't send. They are valid until
    // the next call for this channel.
    void* silence(int row, long bytes);

    // bytesOf and `fill` read and write a field with any number of elements, even 0.
    static std::string_view bytesOf(const CoreTrsp& message, int field)
    {
        return {message.getrf(field), static_cast<size_t>(message.length(field))};
    }
    static void fill(CoreTrsp& message, int field, const void* elements, int count)
    {
        message.resze(field, count);
        if (count > 0)
            message.setvl(field, elements, count);
    }

private:
    std::array<std::vector<double>, 4> silentRows;
};
