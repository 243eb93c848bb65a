#pragma once
#include <cstdint>
#include <QCryptographicHash>
#include <string_view>

namespace ostrel {

// The digest of RFC 1321, as a key for names. A call out of turn does nothing but say so on the
// standard error stream.
class MD5 {
public:
    explicit MD5(std::string_view text); // finalized at once

    void Update(std::string_view bytes);
    void Finalize();
    QByteArray RawDigest() const; // 16 bytes
    uint64_t GetKey64() const;    // the first eight of them, the first the most significant

private:
    QCryptographicHash hash{QCryptographicHash::Md5};
    bool finalized = false;
};

} // namespace ostrel
