#include "StoredRecords.h"

namespace firmware {

void SetCommunityNames(Communities& communities, CommunityLengths& lengths, std::string_view admin,
                       std::string_view user) {
    const auto store = [](uint8_t(&field)[16], std::string_view name) {
        Clear(field);
        return uint8_t(name.copy(reinterpret_cast<char*>(field), sizeof field));
    };
    lengths.admin = store(communities.communityNameAdmin, admin);
    for (int row = 0; row < 4; ++row)
        lengths.user[row] = store(communities.user[row].communityNameUser, user);
}

} // namespace firmware
