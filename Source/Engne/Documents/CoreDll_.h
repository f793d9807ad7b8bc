#pragma once

#include <string_view>

// A shared object linked from bytes in memory.
class CoreDll_ {
public:
    explicit CoreDll_(std::string_view image);
    ~CoreDll_();
    CoreDll_(const CoreDll_&) = delete;
    CoreDll_& operator=(const CoreDll_&) = delete;

    bool valid() const { return handle != nullptr; }
    // Returns the address of "_name", or else of "name"; null if there is neither.
    void* getpa(const char* name) const;

private:
    void* handle = nullptr;
};
