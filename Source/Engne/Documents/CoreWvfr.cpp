/*
 * Reads wave files with libsndfile, which gets its bytes from a CoreVfle through callbacks. open_
 * builds a SoundFile, checks its format and adds a converter if the wanted rate differs and both
 * rates are listed. getdt then fetches blocks of up to 1024 frames, either directly from
 * readFrames or through convertFrames, which feeds the converter from readFrames. Reading is
 * sequential: framesRead, used and delivered carry the progress from one call to the next.
 */
#include "CoreWvfr.h"

#include "CoreButl.h"
#include "FileSource.h"

#include <algorithm>
#include <cmath>
#include <sndfile.h>
#include <vector>

struct CoreWvfr::SoundFile {
    explicit SoundFile(CoreSptr<CoreVfle> content) : content(std::move(content))
    {
        static SF_VIRTUAL_IO access = {length, seek, read, write, tell};
        // Passes this object as the callbacks' last argument. On failure the handle is null, which
        // readable checks.
        handle = sf_open_virtual(&access, SFM_READ, &about, this);
    }
    ~SoundFile()
    {
        // The members still exist here, so callbacks made while closing find their content.
        if (handle)
            sf_close(handle);
    }
    // The open handle keeps this object's address, so a copy would share a handle that refers to
    // the first object, and both would close it.
    SoundFile(const SoundFile&) = delete;
    SoundFile& operator=(const SoundFile&) = delete;

    bool readable() const
    {
        // The format number holds the container and the kind of samples together; the masks
        // separate them.
        const int container = about.format & SF_FORMAT_TYPEMASK;
        const int samples = about.format & SF_FORMAT_SUBMASK;
        constexpr int containers[] = {SF_FORMAT_WAV, SF_FORMAT_WAVEX, SF_FORMAT_W64};
        constexpr int kinds[] = {SF_FORMAT_PCM_U8, SF_FORMAT_PCM_16, SF_FORMAT_PCM_24, SF_FORMAT_FLOAT,
                                 SF_FORMAT_DOUBLE};
        return handle && std::ranges::count(containers, container) && std::ranges::count(kinds, samples) &&
               about.channels > 0;
    }

    const char* problem(bool mayBeEmpty) const    // returns why the file can't be used, or null
    {
        if (!readable())
            return "can't be read: it has to be WAV or Wave64, with integers of 8, 16 or 24 bits or with "
                   "floats";
        return about.frames <= 0 && !mayBeEmpty ? "is empty" : nullptr;
    }

    const CoreSptr<CoreVfle> content;
    // libsndfile expects the format to be zero when a file is opened for reading.
    SF_INFO about{};
    SNDFILE* handle = nullptr;
    long framesRead = 0;
    std::vector<double> unconverted;    // frames read from the file, for the converter
    // Frames, not samples, of `unconverted` that the converter has already taken.
    size_t used = 0;

private:
    static CoreVfle& of(void* self) { return *static_cast<SoundFile*>(self)->content; }
    static sf_count_t length(void* self) { return of(self).size(); }
    static sf_count_t read(void* to, sf_count_t count, void* self) { return of(self).vread(to, count); }
    static sf_count_t write(const void*, sf_count_t, void*) { return 0; }
    static sf_count_t tell(void* self) { return of(self).vtell(); }
    static sf_count_t seek(sf_count_t offset, int whence, void* self)
    {
        const long from = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? of(self).vtell() : of(self).size();
        of(self).vseek(from + offset);
        // vseek limits the position to the content, so this returns where it really ended up.
        return of(self).vtell();
    }
};

CoreWvfr::CoreWvfr(CoreSptr<CoreFsys> files, bool loadWhole) : files(std::move(files)), loadWhole(loadWhole)
{
}

CoreWvfr::~CoreWvfr() = default;

void CoreWvfr::setfr(int rate, bool)
{
    targetRate = rate;
}

bool CoreWvfr::open_(const CoreAnsx& name, bool strict)
{
    // Closing first means that a failed open_ leaves no file open, not even the previous one.
    close();
    auto content = files->open_(name);
    // If the content can't be loaded completely, it stays as it is and is read piece by piece.
    if (auto bytes = content && loadWhole ? wholeContent(*content) : std::nullopt)
        content = std::make_shared<CoreVfle>(std::move(*bytes));
    if (content)
        file = std::make_unique<SoundFile>(std::move(content));
    // Becomes null on success, so problem() returns a text only after a failure.
    whyNot = file ? file->problem(mayBeEmpty) : "is not there";
    if (whyNot) {
        close();
        if (strict)
            throw CoreAnsx();
        return false;
    }
    const int rate = file->about.samplerate;
    // If either rate isn't listed, the file still opens, but without conversion. Callers have to
    // ask getrt for the rate that they really get.
    if (targetRate > 0 && targetRate != rate && DataRtcv::isspp(targetRate) && DataRtcv::isspp(rate))
        converter = std::make_unique<CoreRtcv>(rate, targetRate, file->about.channels);
    return true;
}

void CoreWvfr::close()
{
    file.reset();
    converter.reset();
    delivered = 0;
}

short CoreWvfr::getca() const
{
    return static_cast<short>(file ? file->about.channels : -1);
}

int CoreWvfr::getrr() const
{
    return file ? file->about.samplerate : -1;
}

int CoreWvfr::getrt() const
{
    return converter ? targetRate : getrr();
}

double CoreWvfr::getrc() const
{
    return converter ? static_cast<double>(targetRate) / getrr() : 1.0;
}

bool CoreWvfr::isdbl() const
{
    return file && (file->about.format & SF_FORMAT_SUBMASK) == SF_FORMAT_DOUBLE;
}

long CoreWvfr::getdr(bool raw) const
{
    if (!file)
        return -1;
    const long frames = file->about.frames;
    // The product is formed in 128 bits so that long files can't overflow it. 1000 frames from
    // 44100 to 48000 Hz give 1088.4, so 1088.
    return raw || !converter ? frames
                             : static_cast<long>(static_cast<__int128_t>(frames) * targetRate / getrr());
}

long CoreWvfr::getdw() const
{
    // Without conversion, or when converting to a lower rate, the file's own number of frames is
    // already a sufficient limit.
    if (!file || getrc() <= 1)
        return getdr(true);
    // Adding the divisor - 1 rounds up: the 1000 frames from 44100 to 48000 Hz give 1089 here.
    return static_cast<long>((static_cast<__int128_t>(file->about.frames) * targetRate + getrr() - 1) /
                             getrr());
}

long CoreWvfr::readFrames(double* interleaved, long frames)
{
    const long count = sf_readf_double(file->handle, interleaved, frames);
    file->framesRead += count;
    // A short count is normal only once all frames that the header announced have been read.
    if (count < frames && file->framesRead < file->about.frames)
        throw CoreAnsx();    // the file was cut short while open, or the disk fails
    const long samples = count * file->about.channels;
    // Rounds in place through float. Files with other samples don't need this.
    if (singlePrecision && isdbl())
        std::transform(interleaved, interleaved + samples, interleaved,
                       [](double sample) { return static_cast<float>(sample); });
    // Replaces infinities and NaNs of damaged files: a single one would spoil all that is calculated from it.
    std::replace_if(
        interleaved, interleaved + samples, [](double sample) { return !std::isfinite(sample); }, 0.0);
    return count;
}

// Alternates between refilling `waiting` from the file and letting the converter take from it,
// until enough frames are made or the converter has nothing left.
long CoreWvfr::convertFrames(double* interleaved, long frames)
{
    const int channels = file->about.channels;
    // Limits the total over all calls: rounded up when the rate rises, rounded down when it falls.
    // 1000 frames from 48000 to 44100 Hz end after 918.
    const long inAll = getrc() > 1 ? getdw() : getdr(false);
    frames = std::min(frames, inAll - delivered);

    std::vector<double>& waiting = file->unconverted;
    long made = 0;
    bool ended = false;
    while (made < frames) {
        // Refills only when the converter has taken every waiting frame, since the refill
        // overwrites them.
        if (file->used * channels == waiting.size() && !ended) {
            waiting.resize(size_t{iCfilebufferdim} * channels);
            // Shrinks the buffer to what was read, so that its size tells the number of valid
            // samples.
            waiting.resize(readFrames(waiting.data(), iCfilebufferdim) * channels);
            file->used = 0;
            // From now on the converter gets 0 frames, its mark for the end of the input, and
            // gives out what it still holds.
            ended = waiting.empty();
        }
        long taken = 0;
        const long left = static_cast<long>(waiting.size() / channels - file->used);
        const long came = converter->convert(waiting.data() + file->used * channels, left,
                                             interleaved + made * channels, frames - made, taken);
        file->used += taken;
        made += came;
        // Before the end, no output is normal, as the converter may need more input first.
        if (ended && came == 0)
            break;
    }
    delivered += made;
    return made;
}

long CoreWvfr::getdt(long count, double* left, double* right)
{
    if (!file)
        return 0;
    const int channels = file->about.channels;
    std::vector<double> interleaved(size_t{iCfilebufferdim} * channels);
    long done = 0;
    while (done < count) {
        const long wanted = std::min<long>(iCfilebufferdim, count - done);
        const long frames =
            converter ? convertFrames(interleaved.data(), wanted) : readFrames(interleaved.data(), wanted);
        for (long frame = 0; frame < frames; ++frame) {
            left[done + frame] = interleaved[frame * channels];
            // Channels after the second are read but dropped.
            if (channels > 1 && right)
                right[done + frame] = interleaved[frame * channels + 1];
        }
        done += frames;
        // A short block means that the file or the converter has no more frames.
        if (frames < wanted)
            break;
    }
    return done;
}

bool CoreWvfr::debgr(const CoreAnsx& path, CoreArry<double>& samples, int& rate)
{
    CoreWvfr reader(std::make_shared<CoreFsys>(std::make_shared<CorePool>()));
    // A file without samples counts as a success here and gives an empty array.
    reader.mayBeEmpty = true;
    samples.reset();
    rate = -1;
    if (!reader.open_(path, false))
        return false;
    rate = reader.getrr();
    if (rate <= 0)
        return false;
    // setfr was not called, so the number of frames in the file is also the number that getdt
    // delivers.
    samples.init_(static_cast<unsigned>(reader.getdr(true)));
    reader.getdt(samples.size(), samples.data(), nullptr);
    return true;
}
