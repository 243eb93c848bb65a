#pragma once
#include <filesystem>
#include <QColor>
#include <QProcess>

// A video file as a player sees it.
class DecodedVideo {
public:
    explicit DecodedVideo(const std::filesystem::path& video)
        : file("file:" + QString::fromStdString(video.string())) {
        const QStringList facts =
            QString(Output("ffprobe", {"-count_frames", "-of", "csv=p=0", "-show_entries",
                                       "stream=codec_name,width,height,nb_read_frames", file}))
                .split(',');
        codec = facts.value(0).toStdString();
        width = facts.value(1).toInt();
        height = facts.value(2).toInt();
        frames = facts.value(3).toInt();
    }

    // Of the first frame, counted from its top left corner
    QColor Pixel(int x, int y) {
        if (first.isEmpty())
            first = Output("ffmpeg", {"-i", file, "-frames:v", "1", "-f", "rawvideo", "-pix_fmt",
                                      "rgb24", "-"});
        const QByteArray rgb = first.mid(3 * (y * width + x), 3);
        return rgb.size() == 3 ? QColor(uint8_t(rgb[0]), uint8_t(rgb[1]), uint8_t(rgb[2]))
                               : QColor();
    }
    bool Shows(int x, int y, const QColor& colour) {
        const QColor seen = Pixel(x, y);
        const int difference = std::abs(seen.red() - colour.red()) +
                               std::abs(seen.green() - colour.green()) +
                               std::abs(seen.blue() - colour.blue());
        return seen.isValid() && difference < 24;
    }

    std::string codec;
    int width = 0, height = 0, frames = 0;

private:
    static QByteArray Output(const QString& program, const QStringList& arguments) {
        QProcess process;
        process.start(program, QStringList{"-v", "error"} + arguments);
        process.waitForFinished();
        return process.readAllStandardOutput();
    }

    QString file;
    QByteArray first;
};
