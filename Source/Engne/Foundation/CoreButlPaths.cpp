/*
 * Takes paths apart and joins them again as plain text, and passes file contents on to the
 * functions of Files.h. Most path methods go through partsOf, change one of its three parts and
 * concatenate the rest, so they agree on what a drive, a name and an extension are. getpt looks
 * only for the last separator, so it returns no folder for a path with a bare drive.
 */
#include "CoreButl.h"

#include "Files.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>

namespace {

// Folder, name and extension, concatenated in this order, give the original text again.
struct Path {
    std::string folder;    // empty, or ends with a separator or a drive's colon
    std::string name;
    std::string extension;    // empty, or begins with a dot
};

Path partsOf(const CoreAnsx& path)
{
    const std::string& text = path.str();
    // A drive is a letter and a colon, if no blank follows. Other colons belong to names, such as "A: dry".
    const bool hasDrive = text.size() > 2 && text[1] == ':' && text[2] != ' ' &&
                          std::isalpha(static_cast<unsigned char>(text[0]));
    const size_t drive = hasDrive ? 2 : 0;
    // The maximum keeps a drive out of the name when no separator follows it: "C:take.wav" splits
    // into "C:", "take" and ".wav".
    const size_t nameStart = std::max(text.find_last_of("/\\") + 1, drive);    // npos + 1 is 0
    const size_t dot = text.rfind('.');
    // A dot before the name belongs to a folder, as in "a.b/take", which has no extension. A name
    // such as ".take" is all extension, with an empty name.
    const size_t nameEnd = dot == std::string::npos || dot < nameStart ? text.size() : dot;
    return {text.substr(0, nameStart), text.substr(nameStart, nameEnd - nameStart), text.substr(nameEnd)};
}

}

CoreAnsx CoreButl::ffpen(const CoreAnsx& path)
{
    return rplce(path, "\\", "/");
}

CoreAnsx CoreButl::getpt(const CoreAnsx& path)
{
    return path.str().substr(0, path.str().find_last_of("/\\") + 1);
}

CoreAnsx CoreButl::getfn(const CoreAnsx& path, bool withoutExtension)
{
    const Path parts = partsOf(path);
    return withoutExtension ? parts.name : parts.name + parts.extension;
}

CoreAnsx CoreButl::getfx(const CoreAnsx& path)
{
    return CoreAnsx(partsOf(path).extension).UpperCase();
}

CoreAnsx CoreButl::setfx(const CoreAnsx& path, const CoreAnsx& extension)
{
    // No dot is added, so the extension must bring its own: "a/Mix.wav" with ".XML" gives
    // "a/Mix.xml".
    const Path parts = partsOf(path);
    return parts.folder + parts.name + extension.LowerCase();
}

CoreAnsx CoreButl::rnfle(const CoreAnsx& path, const CoreAnsx& suffix, bool nameOnly)
{
    const Path parts = partsOf(path);
    // "a/mix.wav" with the suffix "_L" gives "a/mix_L.wav", or "mix_L.wav" with nameOnly.
    return (nameOnly ? "" : parts.folder) + parts.name + suffix.str() + parts.extension;
}

CoreAnsx CoreButl::getvs(const CoreAnsx& name, short digits)
{
    Path parts = partsOf(name);
    // Only digits after the last "_" count as a version. "mix_a" and "mix_" have none, so they get
    // a new counter behind the whole name.
    const size_t mark = parts.name.rfind('_');
    const std::string counter = mark == std::string::npos ? "" : parts.name.substr(mark + 1);
    const bool counted = !counter.empty() && counter.find_first_not_of("0123456789") == std::string::npos;

    const std::string base = counted ? parts.name.substr(0, mark) : parts.name;
    const std::string version = std::to_string(counted ? std::strtol(counter.c_str(), nullptr, 10) + 1 : 1);
    // The width comes from `digits` and not from the old counter: with 2 digits "take_007" becomes
    // "take_08". A longer number isn't cut, so 99 is followed by 100.
    const size_t width = std::max<long>(digits, 0);
    const std::string zeros(version.size() < width ? width - version.size() : 0, '0');
    return parts.folder + base + "_" + zeros + version + parts.extension;
}

CoreAnsx CoreButl::getas(const CoreAnsx& path)
{
    // Callers can't tell a file that can't be read from one that contains just "0".
    return readFile(path).value_or("0");
}

bool CoreButl::setas(const CoreAnsx& path, const CoreAnsx& text)
{
    return replaceFile(path, text.str() + "\n");
}

bool CoreButl::svatx(const CoreAnsx& path, const CoreAnsx& text)
{
    // Goes through setas, so the line feed at the end is added there.
    return setas(path, sCxmlheader + text);
}

bool CoreButl::logas(const CoreAnsx& path, const CoreAnsx& text, bool append)
{
    const std::string line = text.str() + "\n";
    return append ? appendFile(path, line) : replaceFile(path, line);
}

bool CoreButl::logbu(const CoreAnsx& path, const void* buffer, long size, bool append)
{
    // The bytes are written as they are, without the line feed that logas adds. A negative size
    // counts as 0, because it would otherwise become a huge length.
    const std::string_view bytes(static_cast<const char*>(buffer), std::max(size, 0L));
    return append ? appendFile(path, bytes) : replaceFile(path, bytes);
}
