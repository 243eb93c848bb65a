#include "Dialogs.h"
#include "FakeTestBox.h"
#include "ScriptedPrompts.h"
#include "SimCIOptsFrm.h"
#include "SimSignalUnit.h"
#include "SimulationTest.h"
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QListWidget>
#include <QRadioButton>
#include <QTest>

namespace quillon {
namespace {

class CIOptions : public SimulationTest {
protected:
    void Edit(const std::function<void(TCIOptions&)>& steps) {
        InNextDialog<TCIOptions>(steps);
        TCIOptions(nullptr, scheduler).Show();
    }
    static void Click(QListWidget* list, int row) {
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {},
                          list->visualItemRect(list->item(row)).center());
    }
    static std::string Line(const TCIOptions& dialog, int port) {
        return dialog.ComList->item(port - 1)->text().toStdString();
    }
    std::string Stored() {
        const IniFile settings(File(".sim"));
        std::string text;
        for (const std::string& key : settings.ReadSection("CIMapping"))
            text += key + "=" + settings.ReadString("CIMapping", key) + " ";
        return text;
    }
    bool UsesTestBox() {
        return static_cast<TSignalized*>(scheduler.Node(300))->mSignalController->UsesTestBox();
    }
};

TEST_F(CIOptions, ASignalIsGivenAPortAndRunsThereAtOnce) {
    BuildCrossing(OT_SIGNAL, ACT_COORDINATED_CONTROLLER_TYPE);
    const FakeTestBox box(2);
    const std::string name = net.NetNode(300)->GetIntNameEx(true);
    Edit([&](TCIOptions& dialog) {
        EXPECT_EQ(dialog.Port->text(), "Port: 1");
        QTest::keyClick(dialog.ComList, Qt::Key_Down);
        Click(dialog.IntList, 1);
        EXPECT_EQ(Line(dialog, 2), "2\t" + name + "\tTS2");
        dialog.ATC->click();
        EXPECT_EQ(Line(dialog, 2), "2\t" + name + "\t2070/ATC -8\tDefault");
        QTest::keyClick(dialog.Mapping, Qt::Key_Down);

        Click(dialog.ComList, 3);
        dialog.T2070->click();
        Click(dialog.IntList, 1);
        EXPECT_EQ(dialog.ComList->currentRow(), 1) << "the port that has it already";
        EXPECT_EQ(dialog.Port->text(), "Port: 4");
        EXPECT_EQ(Line(dialog, 4), "4\t\t");
        dialog.CheckBox1->click();
        EXPECT_FALSE(dialog.RadioButton3->isEnabled());
    });
    EXPECT_EQ(Stored(), "active=1 Node2=300 Type2=2 Map2=1 ");
    EXPECT_TRUE(UsesTestBox());

    Edit([](TCIOptions& dialog) {
        dialog.CheckBox1->click();
        dialog.reject();
    });
    EXPECT_TRUE(scheduler.IsCIActive());
    Edit([](TCIOptions& dialog) { dialog.CheckBox1->click(); });
    EXPECT_EQ(Stored(), "active=2 Node2=300 Type2=2 Map2=1 ");
    EXPECT_FALSE(UsesTestBox());
    Edit([](TCIOptions& dialog) {
        dialog.RadioButton3->click();
        Click(dialog.ComList, 1);
        Click(dialog.IntList, 0);
    });
    EXPECT_EQ(Stored(), "active=0 ");
}

TEST_F(CIOptions, OnlyAConfirmedChangeDropsTheRecording) {
    BuildCrossing();
    Schedule(10, 20);
    Record();
    const auto recorded = [&] { return scheduler.GetEndHistTime() - kSeven; };
    const auto clickActive = [](TCIOptions& dialog) { dialog.CheckBox1->click(); };
    ASSERT_EQ(recorded(), 200);
    ScriptedPrompts prompts{{mrNo}, {mrYes}};
    Edit([](TCIOptions&) {});
    EXPECT_THAT(prompts.asked, testing::IsEmpty());
    Edit(clickActive);
    EXPECT_EQ(recorded(), 200);
    EXPECT_FALSE(scheduler.IsCIActive());
    EXPECT_EQ(Stored(), "");

    Edit(clickActive);
    EXPECT_EQ(recorded(), 0);
    EXPECT_TRUE(scheduler.IsCIActive());
    EXPECT_THAT(prompts.asked, testing::SizeIs(2)) << "and not about the version of the file";
    EXPECT_TRUE(scheduler.mHistoryManager.HistoryFileIsOpened());
}

TEST_F(CIOptions, APretimedSignalIsRefusedAndAVanishedOneIsNamed) {
    BuildCrossing();
    scheduler.mSchedulerCIConfig.mCIConfigRecords[1] = {77000, 5, -3};
    ScriptedPrompts prompts{{mrOk}};
    Edit([](TCIOptions& dialog) {
        EXPECT_EQ(dialog.IntList->currentRow(), -1);
        Click(dialog.IntList, 1);
        EXPECT_EQ(Line(dialog, 1), "1\t77000:not used\t5\t-3");
    });
    EXPECT_THAT(prompts.asked,
                testing::ElementsAre("Signal controller is not Actuated-Coordinated for CI."));
}

} // namespace
} // namespace quillon
