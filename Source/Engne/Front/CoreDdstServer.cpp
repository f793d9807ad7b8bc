#include "CoreDdst.h"
#include "Files.h"
#include "TableColumn.h"

#include <filesystem>

// The server's side of a link. Requests can state wrong sizes, so these are checked against the received
// data. Failed requests are answered, too, as the client waits for the answer.

namespace {

// How to serve a request after its header was read.
struct Request {
    short code;
    CoreTrsp& (*body)(CorePtlc& channel);
    void (*serve)(CoreDdst& engine, CorePtlc& channel);    // must not throw after it has answered
    void (*refuse)(CorePtlc& channel);                     // answers if `serve` has thrown
};

constexpr const char* unfitting = "A request whose counts don't fit its contents";

void refuseWrite(CorePtlc& channel)
{
    channel.acknowledges(false);
}

// Requests for one property

template <CorePtlc::Value type>
CoreTrsp& property(CorePtlc& channel)
{
    return channel.properties[type];
}

template <CorePtlc::Value type, auto read>
constexpr Request reads(short code)
{
    using Value = std::invoke_result_t<decltype(read), CoreDdst&, int, const CoreBnst*, short>;
    return {code, property<type>,
            [](CoreDdst& engine, CorePtlc& channel) {
                const CorePtlc::Call call = channel.call(type);
                channel.answers(type, (engine.*read)(call.id, call.context(), call.chain));
            },
            [](CorePtlc& channel) {
                if constexpr (type == CorePtlc::text)
                    channel.answers(type, CoreAnsx("0"), false);
                else
                    channel.answers(type, Value(), false);
            }};
}

template <CorePtlc::Value type, class Value, auto write>
constexpr Request writes(short code)
{
    return {code, property<type>,
            [](CoreDdst& engine, CorePtlc& channel) {
                const CorePtlc::Call call = channel.call(type);
                write(engine, channel, call, channel.received<Value>(type));
                channel.acknowledges();
            },
            refuseWrite};
}

template <auto write>
constexpr auto plainly = [](CoreDdst& engine, CorePtlc&, const CorePtlc::Call& call, const auto& value) {
    (engine.*write)(call.id, value, call.context(), call.chain);
};

constexpr auto text = [](CoreDdst& engine, CorePtlc& channel, const CorePtlc::Call& call,
                         const CoreAnsx& value) {
    const bool fromThisMachine = channel.socket->peer().isLocal();
    if (fromThisMachine || !CorePrcs::takesAnyPath(call.id))
        engine.setbs(call.id, value, call.context(), call.chain);
};

constexpr auto trigger = [](CoreDdst& engine, CorePtlc&, const CorePtlc::Call& call, bool) {
    engine.setbv(call.id, call.context(), call.chain);
};

// Requests for a property in many contexts at once

template <CorePtlc::Table type, class Value, auto read>
constexpr Request readsMany(short code)
{
    return {code, [](CorePtlc& channel) -> CoreTrsp& { return channel.propertyTables[type]; },
            [](CoreDdst& engine, CorePtlc& channel) {
                using Field = CorePtlc::TableField;
                using Entry = typename CoreArrt<Value>::Entry;
                CoreTrsp& body = channel.propertyTables[type];
                int id = 0;
                int count = 0;
                short chain = 0;
                body.getvl(Field::id, id);
                body.getvl(Field::count, count);
                body.getvl(Field::chain, chain);
                if (count < 0 || count != body.length(Field::requested))
                    throw CoreAnsx(unfitting);

                CoreArrt<Value> table;
                table.init_(count);
                readColumn(table, &Entry::requested, body, Field::requested);
                readColumn(table, &Entry::first, body, Field::indexes);
                readColumn(table, &Entry::second, body, Field::subindexes);
                (engine.*read)(id, table, chain);
                writeColumn(table, &Entry::value, body, Field::values);
                channel.answers(body);
            },
            [](CorePtlc& channel) {
                CoreTrsp& body = channel.propertyTables[type];
                body.resze(CorePtlc::TableField::values, 0);
                channel.answers(body, false);
            }};
}

// Blocks, which are processed in the message's own memory

void sendBlock(CorePtlc& channel)
{
    channel.socket->lsetb(channel.block.getsz());
    channel.block.sendf(*channel.socket);
}

void processBlock(CoreDdst& engine, CorePtlc& channel)
{
    using Field = CorePtlc::BlockField;
    const CoreTrsp& block = channel.block;
    short channels = 0;
    short hostChannels = 0;
    // Clients don't send whether the host plays. With `plays` false, a program that waits for playback starts
    // with the first sound.
    HostBlock host = {.plays = false};
    block.getvl(Field::frames, host.frames);
    block.getvl(Field::replacing, host.outputs.replacing);
    block.getvl(Field::level, host.level);
    host.renders = host.level == HostBlock::offline;
    block.getvl(Field::tempo, host.tempo);
    block.getvl(Field::doubles, host.inputs.doubles);
    block.getvl(Field::channels, channels);
    block.getvl(Field::hostChannels, hostChannels);
    host.outputs.doubles = host.inputs.doubles;
    host.inputs.channels = std::clamp<int>(channels, 1, 4);

    const int width = host.inputs.doubles ? sizeof(double) : sizeof(float);
    const auto samplesIn = [&](int row) { return block.length(Field::samples + row) / width; };
    host.frames = std::min<long>(host.frames, std::min(samplesIn(0), samplesIn(1)));
    if (host.frames > 0) {
        // The engine may read more channels than the client has sent. Such channels are silent.
        for (int row = 0; row < 4; ++row)
            host.inputs.rows[row] = samplesIn(row) >= host.frames ? block.getrf(Field::samples + row)
                                                                  : channel.silence(row, host.frames * width);
        for (int row = 0; row < 2; ++row)
            host.outputs.rows[row] = block.getrf(Field::samples + row);
        engine.prcss(host, std::clamp<short>(hostChannels, 0, 4));
    }
    sendBlock(channel);
}

void answerSilence(CorePtlc& channel)
{
    for (int row = 0; row < 4; ++row) {
        const int field = CorePtlc::BlockField::samples + row;
        std::fill_n(channel.block.getrf(field), channel.block.length(field), '\0');
    }
    sendBlock(channel);
}

// The state

void writeChunk(CoreDdst& engine, CorePtlc& channel)
{
    using Field = CorePtlc::ChunkField;
    const std::string_view bytes = CorePtlc::bytesOf(channel.chunk, Field::bytes);
    int size = 0;
    bool later = false;
    channel.chunk.getvl(Field::size, size);
    channel.chunk.getvl(Field::option, later);
    if (size < 0 || size > static_cast<int>(bytes.size()))
        throw CoreAnsx(unfitting);
    engine.setck(CoreButl::safes(bytes.data(), size), later);
    channel.acknowledges();
}

void answerChunk(CorePtlc& channel, const CoreAnsx& text, bool served)
{
    using Field = CorePtlc::ChunkField;
    const int size = text == "" ? 0 : text.Length() + 1;
    CorePtlc::fill(channel.chunk, Field::bytes, text.c_str(), size);
    channel.chunk.setvl(Field::size, size);
    channel.answers(channel.chunk, served);
}

void readChunk(CoreDdst& engine, CorePtlc& channel)
{
    bool lazy = false;
    channel.chunk.getvl(CorePtlc::ChunkField::option, lazy);
    answerChunk(channel, engine.getck(lazy, false), true);
}

// Files

void answerFile(CorePtlc& channel, const std::string& content, bool served)
{
    using Field = CorePtlc::FileField;
    CoreAnsx path;
    channel.fileRequest.getvl(Field::path, path);
    CoreTrsp answer = channel.fileAnswer();
    const int size = static_cast<int>(content.size());
    answer.setvl(Field::path, path);
    answer.setvl(Field::size, size);
    CorePtlc::fill(answer, Field::bytes, content.data(), size);
    channel.answers(answer, served);
}

// Resolves symbolic links, as these could lead out of the folders that clients may read.
std::string realPath(const CoreAnsx& path)
{
    std::error_code missing;
    return std::filesystem::canonical(existingPath(path), missing).string();
}

bool isBelow(const std::filesystem::path& file, const std::filesystem::path& place)
{
    return !place.empty() && std::ranges::mismatch(place, file).in1 == place.end();
}

}

bool CoreDdst::mayRead(const std::string& file)
{
    const short chains = getbh(Property::chainCount);
    for (short chain = 0; chain < chains; ++chain)
        for (Context place{0, -1};; ++place.index) {
            const CoreAnsx named = getbs(Property::fileFolder, &place, chain);
            if (named == "")
                break;
            if (isBelow(file, realPath(named)))
                return true;
        }
    return false;
}

void CoreDdst::sendFile(CorePtlc& channel)
{
    CoreAnsx path;
    channel.fileRequest.getvl(CorePtlc::FileField::path, path);
    const std::string file = realPath(path);
    std::error_code missing;
    const bool readable = std::filesystem::is_regular_file(file, missing) && mayRead(file) &&
                          std::filesystem::file_size(file, missing) <= std::numeric_limits<int>::max();
    answerFile(channel, readable ? readFile(file).value_or("") : "", true);
}

void CoreDdst::recve(short code, CoreDdst* engine, CorePtlc& channel)
{
    using Channel = CorePtlc;
    using E = CoreDdst;
    static constexpr auto chunk = [](Channel& channel) -> CoreTrsp& { return channel.chunk; };
    static constexpr Request requests[] = {
        {Channel::processBlock, [](Channel& channel) -> CoreTrsp& { return channel.block; }, processBlock,
         answerSilence},
        reads<Channel::flag, &E::getbb>(Channel::readFlag),
        writes<Channel::flag, bool, plainly<&E::setbb>>(Channel::writeFlag),
        reads<Channel::number, &E::getbd>(Channel::readNumber),
        writes<Channel::number, double, plainly<&E::setbd>>(Channel::writeNumber),
        reads<Channel::large, &E::getbl>(Channel::readLarge),
        writes<Channel::large, long, plainly<&E::setbl>>(Channel::writeLarge),
        reads<Channel::integer, &E::getbi>(Channel::readInteger),
        writes<Channel::integer, int, plainly<&E::setbi>>(Channel::writeInteger),
        reads<Channel::small, &E::getbh>(Channel::readSmall),
        writes<Channel::small, short, plainly<&E::setbh>>(Channel::writeSmall),
        reads<Channel::text, &E::getbs>(Channel::readText),
        writes<Channel::text, CoreAnsx, text>(Channel::writeText),
        writes<Channel::trigger, bool, trigger>(Channel::command),
        {Channel::writeChunk, chunk, writeChunk, refuseWrite},
        {Channel::readChunk, chunk, readChunk, [](Channel& channel) { answerChunk(channel, "", false); }},
        {Channel::fetchFile, [](Channel& channel) -> CoreTrsp& { return channel.fileRequest; },
         [](E& engine, Channel& channel) { engine.sendFile(channel); },
         [](Channel& channel) { answerFile(channel, "", false); }},
        readsMany<Channel::integers, int, &E::getai>(Channel::readIntegers),
        readsMany<Channel::flags, bool, &E::getab>(Channel::readFlags),
        readsMany<Channel::numbers, double, &E::getad>(Channel::readNumbers),
        readsMany<Channel::smalls, short, &E::getah>(Channel::readSmalls),
        {Channel::readWide, property<Channel::wide>},    // not answered, as engines don't use this type
        {Channel::writeWide, property<Channel::wide>},
    };

    const auto request = std::ranges::find(requests, code, &Request::code);
    if (request == std::end(requests) || !request->body(channel).recve(*channel.socket) || !engine ||
        !request->serve)
        return;
    try {
        request->serve(*engine, channel);
    } catch (const CoreAnsx& error) {
        CoreLog_::loger(CoreAnsx("Request ") + CoreAnsx(code) + " refused: " + error, 1);
        request->refuse(channel);
    } catch (const std::exception& error) {
        CoreLog_::loger(CoreAnsx("Request ") + CoreAnsx(code) + " failed: " + error.what(), 1);
        request->refuse(channel);
    }
}
