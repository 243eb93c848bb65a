#include "PictureJobs.h"
#include "ActivityLog.h"
#include "CodePageText.h"
#include "FileNames.h"
#include "Processes.h"
#include "SafeFileWriter.h"
#include <QBuffer>
#include <QCoreApplication>
#include <QImageReader>
#include <QProcess>

void CompressJpeg(const std::filesystem::path& file) {
    constexpr uint64_t kLargestFile = 250'000'000;
    constexpr int kQuality = 20;
    const std::string name = FromDisplay(file.string());
    if (GetFileSize64(file) > kLargestFile)
        return AddToActivityLog("JPG", "File size limit is 250 MB, file skipped. " + name);

    QImageReader::setAllocationLimit(0);
    QBuffer compressed;
    if (!QImage(QString::fromStdString(file.string()))
             .convertToFormat(QImage::Format_RGB888)
             .save(&compressed, "JPEG", kQuality))
        return AddToActivityLog("JPG", "File " + name + " is no picture.");
    const std::string error = ReplaceFile(
        file, {compressed.data().constData(), static_cast<std::size_t>(compressed.size())});
    if (!error.empty()) AddToActivityLog("JPG", FromDisplay(error));
}

bool ConvertSidFile(const std::filesystem::path& file, double unitsPerPixel,
                    const bool& cancelled) {
    const auto text = [](const std::filesystem::path& path) {
        return QString::fromStdString(std::filesystem::absolute(path));
    };
    QStringList arguments{"-quiet",
                          "-i",
                          text(file),
                          "-o",
                          text(std::filesystem::path(file).replace_extension(".jpg")),
                          "-wf"};
    if (unitsPerPixel > 0) arguments << "-s" << QString::number(unitsPerPixel, 'g', 12);

    QProcess decoder;
    const std::filesystem::path program = FindSuiteProgram("mrsiddecode.exe");
    if (!program.empty()) decoder.start(text(program), arguments);
    if (program.empty() || !decoder.waitForStarted()) {
        AddToActivityLog("MRSID", "mrsiddecode.exe not found");
        return false;
    }
    while (decoder.state() != QProcess::NotRunning && !cancelled)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    if (cancelled) {
        decoder.kill();
        decoder.waitForFinished();
    } else if (decoder.exitStatus() != QProcess::NormalExit || decoder.exitCode() != 0) {
        AddToActivityLog("MRSID", "The decoder could not convert " + FromDisplay(file.string()));
    }
    return true;
}
