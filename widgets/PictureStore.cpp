#include "PictureStore.h"
#include <QDir>
#include <QFile>
#include <QHash>
#include <QIconEngine>
#include <QPainter>
#include <QPixmapCache>
#include <QSvgRenderer>

// A static library's resources are registered by the program that first asks for them.
static void RegisterIcons() {
    Q_INIT_RESOURCE(icons);
}

namespace {

QString ResourceOf(const QString& name) {
    static const bool registered = (RegisterIcons(), true);
    Q_UNUSED(registered);
    return ":/icons/" + name + ".svg";
}

// The tones in which the drawings themselves are written.
constexpr char kInk[] = "#3f4d5a", kAccent[] = "#178f58", kSoft[] = "#dae6e2";

class ToneIcon : public QIconEngine {
public:
    ToneIcon(QString name, const IconTones& tones) : name(std::move(name)), tones(tones) {}

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode,
               QIcon::State state) override {
        const qreal ratio = painter->device()->devicePixelRatioF();
        painter->drawPixmap(rect, scaledPixmap(rect.size() * ratio, mode, state, ratio));
    }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override {
        return scaledPixmap(size, mode, state, 1);
    }

    QPixmap scaledPixmap(const QSize& size, QIcon::Mode mode, QIcon::State, qreal) override {
        const QString key = QString("tone-%1-%2-%3-%4-%5-%6-%7")
                                .arg(name)
                                .arg(size.width())
                                .arg(size.height())
                                .arg(mode == QIcon::Disabled)
                                .arg(tones.ink.name(), tones.accent.name(), tones.soft.name());
        QPixmap pixmap;
        if (QPixmapCache::find(key, &pixmap)) return pixmap;

        QFile file(ResourceOf(name));
        if (!file.open(QIODevice::ReadOnly)) return {};
        QByteArray drawing = file.readAll();
        drawing.replace(kInk, tones.ink.name().toLatin1());
        drawing.replace(kAccent,
                        (mode == QIcon::Disabled ? tones.ink : tones.accent).name().toLatin1());
        drawing.replace(kSoft, tones.soft.name().toLatin1());

        pixmap = QPixmap(size);
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        if (mode == QIcon::Disabled) painter.setOpacity(0.35);
        QSvgRenderer(drawing).render(&painter, QRectF(QPointF(0, 0), size));
        painter.end();
        QPixmapCache::insert(key, pixmap);
        return pixmap;
    }

    QIconEngine* clone() const override { return new ToneIcon(name, tones); }
    bool isNull() override { return false; }

private:
    QString name;
    IconTones tones;
};

} // namespace

bool HasPicture(const QString& name) {
    return !name.isEmpty() && QFile::exists(ResourceOf(name));
}

QIcon Picture(const QString& name, const IconTones& tones) {
    return HasPicture(name) ? QIcon(new ToneIcon(name, tones)) : QIcon();
}
