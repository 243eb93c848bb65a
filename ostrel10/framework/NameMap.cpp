#include "NameMap.h"
#include <QCryptographicHash>
#include <QtEndian>

namespace ostrel {

uint64_t NameKey(std::string_view name) {
    const QByteArray digest = QCryptographicHash::hash(QByteArrayView(name.data(), std::ssize(name)), QCryptographicHash::Md5);
    return qFromBigEndian<quint64>(digest.constData());
}

} // namespace ostrel
