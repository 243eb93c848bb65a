#pragma once
#include <map>
#include <string>

namespace orvik {

// The switches of "Orvik7.ini" beside the program, as they stood when this object was made. The
// file is optional.
class SIM_Log {
public:
    SIM_Log();
    // on when the first line of that name says 1
    bool GetFlag(const std::string& name, bool otherwise) const;

private:
    std::map<std::string, int> mValues;
};

} // namespace orvik
