#include "Files.h"
#include "ModuleKeys.h"

#include <fcntl.h>
#include <iostream>
#include <span>
#include <unistd.h>

// Signs code modules. An engine only runs a module if the engine's setup has the signer's public key.

namespace {

constexpr const char* usage =
    R"(Sign new KEYFILE          makes a key, and says what to add to MODULEKEYS in the setup
Sign KEYFILE MODULE...    signs code modules where they lie
)";

// Writes a new file that only its owner can read. Fails if the file exists, so that no key gets lost.
void writeSecret(const char* path, const CoreAnsx& secret)
{
    const int file = ::open(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR);
    const bool written =
        file >= 0 && ::write(file, secret.c_str(), secret.Length()) == secret.Length() && ::fsync(file) == 0;
    if (file >= 0)
        ::close(file);
    if (!written)
        throw CoreAnsx("Can't write a new file ") + path;
}

void sign(const ModuleSigner& signer, const char* path)
{
    const auto image = readFile(path);
    if (!image)
        throw CoreAnsx("Can't read ") + path;
    if (ModuleSigner::read_(*image))
        throw CoreAnsx(path) + " is a key: signed, it would be none any more";
    if (ModuleKeys(signer.publicKey()).verified(*image))
        return;    // the module is signed already
    if (!replaceFile(path, signer.sign(*image)))
        throw CoreAnsx("Can't write ") + path;
}

}

int main(int count, char** arguments)
try {
    if (count < 3) {
        std::cerr << usage;
        return 2;
    }
    if (std::string_view(arguments[1]) == "new") {
        const ModuleSigner signer = ModuleSigner::make_();
        writeSecret(arguments[2], signer.secret());
        std::cout << signer.publicKey().str() << '\n';
        return 0;
    }
    const auto text = readFile(arguments[1]);
    const auto signer = text ? ModuleSigner::read_(*text) : std::nullopt;
    if (!signer)
        throw CoreAnsx("No key in ") + arguments[1];
    for (const char* module : std::span(arguments + 2, arguments + count))
        sign(*signer, module);
    return 0;
} catch (const CoreAnsx& error) {
    std::cerr << error.str() << '\n';
    return 1;
}
