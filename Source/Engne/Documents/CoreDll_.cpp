#include "CoreDll_.h"

#include "CoreVfle.h"

#include <algorithm>
#include <dlfcn.h>
#include <mutex>
#include <string>
#include <sys/mman.h>
#include <unistd.h>
#include <vector>

namespace {

// dlopen identifies an image by its path, which here ends with the number of a file descriptor. Most C++
// images stay in memory after dlclose. If a new image got the same number, dlopen would return the old image.
// So a descriptor stays open as long as its image is in memory, and is used again for an equal image.
class LinkedImages {
public:
    void* link(std::string_view image)
    {
        std::lock_guard hold(lock);
        forgetUnlinked();
        const auto same =
            std::ranges::find_if(descriptors, [&](int descriptor) { return holds(descriptor, image); });
        const int descriptor = same != descriptors.end() ? *same : descriptorWith(image);
        if (descriptor < 0)
            return nullptr;
        if (same == descriptors.end())
            descriptors.push_back(descriptor);
        return dlopen(pathOf(descriptor).c_str(), RTLD_NOW | RTLD_LOCAL);
    }
    void drop(void* handle)
    {
        std::lock_guard hold(lock);
        dlclose(handle);
        forgetUnlinked();
    }

private:
    static std::string pathOf(int descriptor) { return "/proc/self/fd/" + std::to_string(descriptor); }

    static bool holds(int descriptor, std::string_view image)
    {
        const auto content = CoreVfle::open_(pathOf(descriptor));
        return content && content->size() == static_cast<long>(image.size()) && content->rest() == image;
    }

    static int descriptorWith(std::string_view image)
    {
        const int descriptor = memfd_create("code module", MFD_CLOEXEC);
        while (descriptor >= 0 && !image.empty()) {
            const ssize_t written = ::write(descriptor, image.data(), image.size());
            if (written <= 0) {
                ::close(descriptor);
                return -1;
            }
            image.remove_prefix(written);
        }
        return descriptor;
    }

    void forgetUnlinked()
    {
        std::erase_if(descriptors, [](int descriptor) {
            if (void* resident = dlopen(pathOf(descriptor).c_str(), RTLD_NOW | RTLD_NOLOAD)) {
                dlclose(resident);
                return false;
            }
            ::close(descriptor);
            return true;
        });
    }

    std::mutex lock;
    std::vector<int> descriptors;
};

LinkedImages& linkedImages()
{
    static LinkedImages images;
    return images;
}

}

CoreDll_::CoreDll_(std::string_view image) : handle(linkedImages().link(image)) {}

CoreDll_::~CoreDll_()
{
    if (handle)
        linkedImages().drop(handle);
}

void* CoreDll_::getpa(const char* name) const
{
    if (!handle)
        return nullptr;
    void* address = dlsym(handle, (std::string("_") + name).c_str());
    return address ? address : dlsym(handle, name);
}
