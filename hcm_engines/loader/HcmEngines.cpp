#include "HcmEngines.h"
#include "Errors.h"
#include <dlfcn.h>
#include <string>

namespace {

class Loader {
public:
    explicit Loader(const std::filesystem::path& folder) : mFolder(folder) {}

    template <typename Function>
    void bind(const char* library, const char* name, Function*& function) {
        const std::filesystem::path file = mFolder / ("lib" + std::string(library) + ".so");
        void* const handle = dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL);
        function = handle ? reinterpret_cast<Function*>(dlsym(handle, name)) : nullptr;
        if (!function) mFaults += std::string("\n\n") + dlerror(); // names the file
    }

    void finish() const {
        if (!mFaults.empty())
            throw EFileOpenError("These libraries of the program are missing or damaged:" +
                                 mFaults);
    }

private:
    std::filesystem::path mFolder;
    std::string mFaults;
};

} // namespace

HcmEngines LoadHcmEngines(const std::filesystem::path& folder) {
    Loader loader(folder);
    HcmEngines engines;
    loader.bind("Gantry2010", "HCM_Signalized", engines.signalized2010);
    loader.bind("Pylon2010", "HCM_TwoWayStopControl", engines.twoWayStop2010);
    loader.bind("Pylon6", "HCM_TwoWayStopControl", engines.twoWayStop6th);
    loader.bind("Stilt2010", "HCM_AllWayStopControl", engines.allWayStop2010);
    loader.bind("Stilt6", "HCM_AllWayStopControl", engines.allWayStop6th);
    loader.finish();
    return engines;
}

const HcmEngines& ProgramHcmEngines() {
    static const HcmEngines engines =
        LoadHcmEngines(std::filesystem::read_symlink("/proc/self/exe").parent_path());
    return engines;
}
