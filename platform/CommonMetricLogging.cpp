#include "CommonMetricLogging.h"
#include "CodePageText.h"
#include "Folders.h"
#include "ProgramInfo.h"
#include "SafeFileWriter.h"
#include <algorithm>
#include <cstdlib>
#include <QByteArray>
#include <QDateTime>
#include <QSysInfo>
#include <QTimeZone>
#include <QUrl>
#include <QUuid>

namespace fs = std::filesystem;

namespace {

bool logging = false;

std::string Escaped(const std::string& text) {
    std::string out;
    for (const char c : ToDisplay(text)) {
        if (c == '&')
            out += "&amp;";
        else if (c == '<')
            out += "&lt;";
        else if (c == '>')
            out += "&gt;";
        else if (static_cast<unsigned char>(c) >= ' ' || c == '\t' || c == '\n')
            out += c;
    }
    return out;
}

std::string Quoted(std::string text) {
    std::replace(text.begin(), text.end(), '\'', '"');
    return Escaped(text);
}

std::string Element(const char* name, const std::string& value) {
    return std::string("<") + name + ">" + value + "</" + name + ">";
}

std::string Base64Lines(const std::string& text) {
    constexpr std::size_t kLineLength = 76;
    const std::string code = QByteArray::fromStdString(text).toBase64().toStdString();
    std::string lines;
    for (std::size_t at = 0; at < code.size(); at += kLineLength)
        lines += code.substr(at, kLineLength) + "\r\n";
    return lines;
}

std::string UserName() {
    const char* name = std::getenv("USER");
    return name ? name : "";
}

} // namespace

void SetUsageLogging(bool on) {
    logging = on;
}

std::string MetricDocument(const TMetric& m) {
    char zone[16];
    std::snprintf(zone, sizeof zone, "%c%02d:00", m.zoneHours < 0 ? '-' : '+',
                  std::abs(m.zoneHours) % 100);
    const std::string host = QUrl::toPercentEncoding(QString::fromStdString(m.Hostname))
                                 .replace("%20", "+")
                                 .toStdString();
    return "<?xml version=\"1.0\" encoding=\"UTF-8\"?><MetricEntity>" +
           Element("ProductName", Escaped(m.ProductName)) +
           Element("MetricType", Quoted(m.MetricType)) +
           Element("MetricDate", FormatDateTime("yyyy-mm-dd", m.MetricDate) + "T" +
                                     FormatDateTime("hh:nn:ss.zzz", m.MetricDate) + zone) +
           Element("MetricName", Quoted(m.MetricName)) +
           Element("MetricData", Quoted(m.MetricData)) + Element("LicenseInfo", "") +
           Element("HostName", host) + Element("Build", Escaped(m.Build)) +
           Element("DialogType", Escaped(m.DialogType)) + "</MetricEntity>";
}

void LogUsageMetric(int metricType, const std::string& dialogType, const std::string& metricName,
                    const std::string& metricData) {
    if (!logging) return;
    TMetric metric;
    metric.MetricType = metricType == 0 || metricType == 1 ? std::to_string(metricType) : "";
    metric.MetricDate = Now();
    metric.MetricName = metricName;
    metric.MetricData = metricData;
    metric.DialogType = dialogType;
    metric.Hostname = QSysInfo::machineHostName().toStdString() + "\\" + UserName();
    metric.Build = kProgramBuild;
    metric.zoneHours =
        QTimeZone::systemTimeZone().standardTimeOffset(QDateTime::currentDateTime()) / 3600;

    const fs::path folder = SuiteDataFolder() / "LogCache";
    std::error_code ignored;
    fs::create_directories(folder, ignored);
    const std::string name = QUuid::createUuid().toString().toUpper().toStdString() + ".l";
    ReplaceFile(folder / name, Base64Lines(MetricDocument(metric)));
}
