#include "Responses.h"

#include "CoreWvfr.h"

#include <stdexcept>

// A large hall, recorded from afar: the recording has no direct sound, which the program adds.
void makeHall(const std::string& folder, const std::string& recording)
{
    CoreWvfr file(std::make_shared<CoreFsys>(std::make_shared<CorePool>()));
    if (!file.open_(recording, false) || file.getca() != 2 || file.getrt() != responseRate)
        throw std::runtime_error(recording + " can't be used");
    Response response(static_cast<double>(file.getdr(true)) / responseRate);
    file.getdt(std::ssize(response.left), response.left.data(), response.right.data());
    writeVariants(folder + "Hall", response);
}
