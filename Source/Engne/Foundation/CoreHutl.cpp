/*
 * Matches and lists file names, reads file times and clocks, and finds the folder of the running
 * bundle. readr filters each directory entry through match, while getst and readr both send their
 * path through existingPath before they touch the file system. Failures of the file system don't
 * throw where an error code is passed; they show as an empty or shorter list, a time of 0 or a
 * fallback path.
 */
#include "CoreHutl.h"

#include "CoreXutl.h"
#include "Files.h"
#include "NoValue.h"

#include <algorithm>
#include <chrono>
#include <dlfcn.h>
#include <filesystem>
#include <sys/stat.h>
#include <vector>

namespace fs = std::filesystem;

bool CoreHutl::match(const CoreAnsx& name, const CoreAnsx& pattern)
{
    const CoreAnsx upperName = name.UpperCase();
    const CoreAnsx upperPattern = pattern.UpperCase();
    const char* n = upperName.c_str();
    const char* p = upperPattern.c_str();

    // On a mismatch only the latest "*" is extended by one character; earlier ones need no second
    // try, since the latest can take up any further text. For "*ab" and "AAB" the first try fails
    // at the second "A", then the star takes one "A" and the rest matches.
    const char* afterStar = nullptr;    // rest of the pattern after its latest "*"
    const char* taken = nullptr;        // rest of the name after the text that this "*" matches
    while (*n) {
        // Tested before equality, so that a "*" in the pattern stays a wildcard even where the
        // name itself contains one.
        if (*p == '*') {
            afterStar = ++p;
            taken = n;
        } else if (*p == '?' || *p == *n) {
            ++p;
            ++n;
        } else if (afterStar) {
            p = afterStar;
            n = ++taken;
        } else {
            return false;
        }
    }
    // The name is used up, so what remains of the pattern may only be stars, which also match
    // nothing.
    while (*p == '*')
        ++p;
    return !*p;
}

void CoreHutl::readr(const CoreAnsx& folder, const CoreAnsx& pattern, CoreArry<CoreAnsx>& names, int& count,
                     const CoreAnsx& folderPattern)
{
    const bool wantsFolders = hasValue(folderPattern);
    std::vector<CoreAnsx> files;
    std::vector<CoreAnsx> folders;
    std::error_code error;
    // A folder that can't be opened gives an empty list; an error on the way ends the loop with
    // the names found so far.
    for (fs::directory_iterator entry(existingPath(folder), error), end; entry != end && !error;
         entry.increment(error)) {
        const CoreAnsx name = entry->path().filename().string();
        // Has its own error code, so an entry that vanishes meanwhile doesn't end the listing. It
        // then counts as a file.
        std::error_code gone;
        if (entry->is_directory(gone)) {
            if (wantsFolders && match(name, folderPattern))
                folders.push_back(name);
        } else if (match(name, pattern)) {
            files.push_back(name);
        }
    }
    // Directory entries come in no particular order.
    std::sort(files.begin(), files.end());
    std::sort(folders.begin(), folders.end());

    count = static_cast<int>(files.size() + folders.size());
    names.init_(count);
    // The inner move runs first and returns the place behind the last file, where the folders then
    // go.
    std::move(folders.begin(), folders.end(), std::move(files.begin(), files.end(), names.begin()));
}

double CoreHutl::getst(const CoreAnsx& path)
{
    struct stat about {};
    if (::stat(existingPath(path).c_str(), &about) != 0)
        return 0;
    // The nanoseconds become the fraction, so changes within one second can be told apart.
    return static_cast<double>(about.st_mtim.tv_sec) + about.st_mtim.tv_nsec * 1e-9;
}

double CoreHutl::date_()
{
    constexpr double daysFrom1899To1970 = 25569;
    // The sum is right only as long as ttime counts in days since 1970.
    return CoreXutl::ttime() + daysFrom1899To1970;
}

double CoreHutl::cpucd()
{
    // The starting point of this clock is arbitrary, so only differences between two calls have a
    // meaning.
    return static_cast<double>(std::chrono::steady_clock::now().time_since_epoch().count());
}

CoreAnsx CoreHutl::appnm(CoreAnsx& folder)
{
    // The library with this code is Bundle/Contents/<system>/file.
    Dl_info about{};
    // Asks for the library that holds this very function, which is the plug-in's and not the
    // host's program.
    dladdr(reinterpret_cast<void*>(&CoreHutl::appnm), &about);
    const fs::path given = about.dli_fname ? about.dli_fname : "";
    std::error_code missing;
    fs::path file = fs::canonical(given, missing);    // hosts may load the bundle through a symbolic link
    if (missing)
        file = fs::absolute(given);
    // The three steps remove the file, the system folder and "Contents":
    // "/p/A.b/Contents/sys/f.so" leaves "/p/A.b". The result is then "A.b" and the folder "/p/".
    const fs::path bundle = file.parent_path().parent_path().parent_path();
    folder = bundle.parent_path().string() + "/";
    return bundle.filename().string();
}
