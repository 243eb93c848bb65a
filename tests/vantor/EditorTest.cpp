#include "CurrentFolder.h"
#include "Dialogs.h"
#include "ScriptedPrompts.h"
#include "TemporaryFolder.h"
#include "VantorWindow.h"
#include <gmock/gmock.h>
#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QTest>

namespace vantor {
namespace {

using testing::ElementsAre;

struct Editor : testing::Test {
    void Open() {
        if (!std::filesystem::exists("CIDIOMAP")) prompts.answers.push_back({mrOk});
        io.Load();
        window.show();
    }
    static std::vector<int> Entry(int type, int map, Side side, int pin) {
        const std::string bytes =
            FileContent("CIDIOMAP")
                .substr(26048 * type + 2368 * map + 1152 * int(side) + 6 * pin, 6);
        std::vector<int> entry;
        for (const char byte : bytes) entry.push_back(uint8_t(byte));
        return entry;
    }
    static void Assign(const IoMapPage::Lists& lists, int pin, int function) {
        lists.pins->setCurrentRow(pin);
        lists.functions->setCurrentRow(function - 1);
        lists.assign->click();
    }
    // Closes the window, with Enter for the question; answers its caption.
    std::string RefusedExit() {
        QString caption;
        InNextDialog<QDialog>([&](QDialog& question) {
            caption = question.windowTitle();
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        });
        window.close();
        EXPECT_TRUE(window.isVisible());
        return caption.toStdString();
    }

    TemporaryFolder folder;
    CurrentFolder current{folder.path};
    ScriptedPrompts prompts{};
    VantorWindow window;
    IoMapPage& io = *window.ioPage;
    CardPage& card = *window.cardPage;
};

TEST_F(Editor, TheFirstSaveWritesTheDefaultMaps) {
    Open();
    EXPECT_THAT(prompts.asked, ElementsAre("Unable to open map file."));
    EXPECT_EQ(io.inputs.pins->item(0)->text(), "1-1         = Detector  3");
    EXPECT_FALSE(io.inputs.assign->isEnabled() || io.outputs.remove->isEnabled() ||
                 io.description->isEnabled());
    window.Save();

    EXPECT_EQ(std::filesystem::file_size("CIDIOMAP"), 52096u);
    EXPECT_EQ(FileContent("CIDIOMAP").substr(26048 + 2304, 31),
              std::string("2070/ATC-8 NEMA Default (TEES)") + '\0');
    EXPECT_THAT(Entry(0, 0, Side::Inputs, 9), ElementsAre(25, 0, 3, 16, 1, 2)); // 2-2 Detector 25
    EXPECT_THAT(Entry(0, 0, Side::Inputs, 18), ElementsAre(29, 0, 3, 1, 2, 4)); // 3-3 Detector 29
    EXPECT_THAT(Entry(0, 0, Side::Outputs, 17), ElementsAre(48, 0, 6, 128, 2, 2)); // 3-2 Green 16
    // D-S Detector 24
    EXPECT_THAT(Entry(1, 0, Side::Inputs, 87), ElementsAre(24, 0, 2, 128, 10, 128));
    EXPECT_THAT(Entry(1, 0, Side::Outputs, 37), ElementsAre(25, 0, 4, 2, 9, 2));     // B-p Yellow 9
    EXPECT_THAT(Entry(1, 10, Side::Outputs, 101), ElementsAre(0, 0, 0, 0, 12, 128)); // D-JJ
    EXPECT_THAT(Entry(1, 10, Side::Outputs, 102), ElementsAre(0, 0, 0, 0, 0, 0));
    EXPECT_EQ(FileContent("0.mmu"), std::string(18, 0));
}

TEST(Connectors, NoTwoPinsShareABit) {
    for (const Side side : {Side::Inputs, Side::Outputs}) {
        std::set<std::pair<int, int>> bits;
        for (const Pin& pin : Pins(1, side)) bits.emplace(pin.bit.byte, pin.bit.mask);
        EXPECT_EQ(bits.size(), side == Side::Inputs ? 118u : 102u);
    }
}

TEST_F(Editor, AssigningMovesOnAndIsSaved) {
    PutFile(folder / "CIDIOMAP", "");
    Open();
    io.mapNumber->setCurrentIndex(3);
    io.mapType->setCurrentIndex(1);
    io.inputs.assign->click();
    io.inputs.remove->click();
    EXPECT_FALSE(io.IsModified()) << "nothing was selected";

    Assign(io.inputs, 116, 72);
    io.inputs.assign->click();
    EXPECT_TRUE(io.inputs.pins->selectedItems().isEmpty());
    EXPECT_EQ(io.inputs.functions->currentItem()->text(), "Detector  2");
    Assign(io.outputs, 0, 3);
    QTest::keyClicks(io.description, "Cabinet 7");
    EXPECT_EQ(RefusedExit(), "IO Map");
    window.Save();
    EXPECT_THAT(Entry(1, 3, Side::Inputs, 116), ElementsAre(72, 0, 15, 8, 14, 16));
    EXPECT_THAT(Entry(1, 3, Side::Inputs, 117), ElementsAre(1, 0, 0, 1, 14, 32));
    EXPECT_EQ(FileContent("CIDIOMAP").substr(26048 + 3 * 2368 + 2304, 64),
              "Cabinet 7" + std::string(55, 0));

    io.outputs.pins->setCurrentRow(0);
    io.outputs.remove->click();
    EXPECT_EQ(io.outputs.pins->selectedItems().at(0)->text(), "A-D         =            ");
    window.Save();
    EXPECT_THAT(Entry(1, 3, Side::Outputs, 0), ElementsAre(0, 0, 0, 64, 0, 1));

    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Escape}) QTest::keyClick(io.description, key);
    EXPECT_TRUE(window.isVisible());
    EXPECT_TRUE(window.close());
}

TEST_F(Editor, EachBoxIsABitOfTheCard) {
    Open();
    card.intersection->setText("12");
    const QStringList ticked{"Channels 2 and 3 may run together",
                             "Channels 15 and 16 may run together", "Minimum yellow for channel 9",
                             "4", "LATCH CVM"};
    for (QCheckBox* box : card.boxes)
        box->setChecked(ticked.contains(box->toolTip()) || ticked.contains(box->text()));
    EXPECT_EQ(RefusedExit(), "MMU Card Map");
    window.Save();
    EXPECT_EQ(FileContent("12.mmu"),
              std::string("\0\x80\0\0\0\0\0\0\0\0\0\0\0\0\x80\0\x01\x24", 18));

    card.boxes[0]->click();
    card.intersection->setText("13");
    prompts.answers = {{mrNone}};
    card.load->click();
    EXPECT_EQ(prompts.asked.back(), "Discard MMU card changes?");
    EXPECT_EQ(card.intersection->text(), "12") << "its changes go there";
    card.boxes[0]->click();

    for (const auto& [number, boxes] : {std::pair{"13", 0}, {"12", 5}}) {
        card.intersection->setText(number);
        card.load->click();
        EXPECT_EQ(std::ranges::count_if(card.boxes, &QCheckBox::isChecked), boxes);
        EXPECT_FALSE(card.IsModified());
    }
}

TEST_F(Editor, SavingSparesACardThatWasNeverLoadedAndTellsOfFailures) {
    PutFile(folder / "5.mmu", "a card");
    Open();
    card.intersection->setText("5");
    window.Save();
    EXPECT_EQ(FileContent("5.mmu"), "a card");
    card.boxes[0]->click();
    prompts.answers = {{mrNone}};
    window.Save();
    EXPECT_EQ(prompts.asked.back(), "5.mmu already exists.\nDo you want to replace it?");
    EXPECT_EQ(FileContent("5.mmu"), "a card");

    std::filesystem::remove("CIDIOMAP");
    for (const char* inTheWay : {"CIDIOMAP/x", "6.mmu/x"}) PutFile(inTheWay, "");
    io.mapNumber->setCurrentIndex(1);
    Assign(io.inputs, 0, 1);
    card.intersection->setText("6");
    prompts.asked.clear();
    prompts.answers = {{mrYes}, {mrOk}, {mrYes}, {mrOk}};
    window.Save();
    EXPECT_THAT(prompts.asked,
                ElementsAre(testing::StartsWith("File 'CIDIOMAP' has been changed"),
                            "Unable to save map file.", testing::StartsWith("6.mmu already"),
                            "Unable to save card file."));
    EXPECT_TRUE(io.IsModified() && card.IsModified());
}

// The simulation starts one with every click on its button.
TEST_F(Editor, WhatAnotherWindowHasSavedIsReplacedOnlyForChangesAndOnRequest) {
    PutFile(folder / "CIDIOMAP", "");
    Open();
    card.intersection->setText("5");
    card.load->click();
    window.Save();
    VantorWindow other;
    other.ioPage->Load();
    other.ioPage->mapNumber->setCurrentIndex(1);
    Assign(other.ioPage->inputs, 0, 7);
    other.cardPage->intersection->setText("5");
    other.cardPage->load->click();
    other.cardPage->boxes[0]->click();
    other.Save();

    const std::string maps = FileContent("CIDIOMAP"), saved = FileContent("5.mmu");
    window.Save();
    EXPECT_TRUE(FileContent("CIDIOMAP") == maps);
    EXPECT_EQ(FileContent("5.mmu"), saved);
    io.mapNumber->setCurrentIndex(2);
    Assign(io.inputs, 0, 3);
    card.boxes[1]->click();
    prompts.answers = {{mrNo}, {mrYes}};
    window.Save();
    EXPECT_TRUE(FileContent("CIDIOMAP") == maps);
    EXPECT_NE(FileContent("5.mmu"), saved);
}

} // namespace
} // namespace vantor
