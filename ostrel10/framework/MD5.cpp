#include "MD5.h"
#include <iostream>
#include <QtEndian>

namespace ostrel {

static void Complain(const char* text) {
    std::cerr << text << std::endl;
}

MD5::MD5(std::string_view text) {
    Update(text);
    Finalize();
}

void MD5::Update(std::string_view bytes) {
    if (finalized) return Complain("MD5::update:  Can't update a finalized digest!");
    hash.addData(QByteArrayView(bytes.data(), std::ssize(bytes)));
}

void MD5::Finalize() {
    if (finalized) Complain("MD5::finalize:  Already finalized this digest!");
    finalized = true;
}

QByteArray MD5::RawDigest() const {
    if (finalized) return hash.result();
    Complain("MD5::raw_digest:  Can't get digest if you haven't "
             "finalized the digest!");
    return {};
}

uint64_t MD5::GetKey64() const {
    return qFromBigEndian<quint64>(RawDigest().constData());
}

} // namespace ostrel
