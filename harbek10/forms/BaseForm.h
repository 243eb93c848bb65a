#pragma once
#include "Controls.h"
#include "data.h"
#include "IniFile.h"
#include "SuiteDialog.h"

namespace harbek {

constexpr const char* kSettingsFile = "harbek10.ini";
IniFile& HarbekSettings();

bool HintsShown();
void ShowHints(bool shown);

// What all windows of the program do: they keep their size under their name, show their hints only
// when those are switched on, take Enter as a step to the next control and a typed apostrophe as a
// back-quote.
class FormHabits : public QObject {
public:
    FormHabits(QWidget& window, const std::string& name);
    ~FormHabits() override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void RestoreSize();
    bool KeyPress(QWidget& control, const QKeyEvent& key);

    QWidget& window;
    const std::string section;
    bool shown = false;
};

// The base of the program's dialogs. Each is made for one use, filled by its constructor, and shown
// modally. Tab and Enter go through its controls in the order of its layout.
class TBaseForm : public SuiteDialog {
public:
    TBaseForm(QWidget* owner, TdmData& module, const std::string& name, const QString& title);
    ~TBaseForm() override;

    void setVisible(bool visible) override;

protected:
    // Commands of buttons and signals show their failures.
    QPushButton* Button(const QString& caption, const QString& hint, std::function<void()> command);
    template <typename Sender, typename Signal>
    void On(Sender* sender, Signal signal, std::function<void()> command) {
        connect(sender, signal, this, [command] { Perform(command); });
    }
    template <typename... Args, typename Handler> void On(Event<Args...>& event, Handler handler) {
        subscriptions.push_back(
            event.Subscribe([handler](Args... args) { Perform([&] { handler(args...); }); }));
    }

    TdmData& dmData;

private:
    FormHabits habits;
    std::vector<Subscription> subscriptions;
};

} // namespace harbek
