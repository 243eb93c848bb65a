#include "SIM_Log.h"
#include "CodePageText.h"
#include "Folders.h"
#include "SafeFileWriter.h"
#include "StringTable.h"

namespace orvik {

SIM_Log::SIM_Log() {
    for (const std::string& line : Lines(ReadWholeFile(ProgramFolder() / "Orvik7.ini"))) {
        const std::size_t equals = line.find('=');
        if (equals != 0 && equals != std::string::npos)
            mValues.emplace(Trim(line.substr(0, equals)), LeadingInteger(line.substr(equals + 1)));
    }
}

bool SIM_Log::GetFlag(const std::string& name, bool otherwise) const {
    const auto found = mValues.find(name);
    return found == mValues.end() ? otherwise : found->second == 1;
}

} // namespace orvik
