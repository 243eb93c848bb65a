#include "CTabSDIFrameWnd.h"
#include "HTMLText.h"
#include "HTMLViewer.h"
#include "SmallControls.h"
#include "TemporaryFolder.h"
#include <fstream>
#include <gtest/gtest.h>
#include <QCheckBox>
#include <QRadioButton>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTest>
#include <random>

using namespace ostrel;

namespace {

struct Page : testing::Test, IPageControls {
    QWidget* CreateGrid(QWidget* page) override { return new QWidget(page); }
    QWidget* CreateChart(QWidget* page) override { return new QWidget(page); }

    void Show(const std::string& html, int width = 1000) {
        viewer.resize(width, 600);
        viewer.show();
        viewer.LoadText(html, "res://page.htm");
    }
    QRect Place(const char* name) const { return viewer.FindControlWindow(name)->geometry(); }
    QRect Word(const QString& text) const {
        QRect box;
        ForEachItem(viewer.Document().Items(),
                    [&](const HTMLItem& item) { box = item.text == text ? item.Box() : box; });
        return box;
    }
    static std::string Box(const char* name, int width, int height = 20) {
        return QString("<input type=chart name=%1 width=%2 height=%3>")
            .arg(name)
            .arg(width)
            .arg(height)
            .toStdString();
    }

    TemporaryFolder folder;
    HTMLViewer viewer{nullptr, this, QString::fromStdString((folder / "").string())};
};

TEST(PageTexts, EntitiesColoursAndAddresses) {
    EXPECT_EQ(DecodeEntities("A&nbsp;&lt;&#65;&euro;&yuml;&times;&nope;\xC3\xA0\x97"),
              QString::fromUtf8("A\u00A0<A€ÿ×&nope;à-"));
    EXPECT_EQ(DecodeEntities("&#8805;"), "≥");
    EXPECT_EQ(ParseColour("Gray"), QColor(128, 128, 128));
    EXPECT_EQ(ParseColour("#e3fee0"), QColor(227, 254, 224));
    EXPECT_EQ(ParseColour("10zz30"), QColor(16, 0, 48));
    for (const auto& [address, base, resolved] :
         {std::tuple{"green.bmp", "res://warrant1.htm", "res://warrant1.htm/green.bmp"},
          {"../c.htm", "http://host/a/b/x.htm?q=/1", "http://host/a/c.htm"},
          {"../../c.htm", "http://host/x.htm", "http://host/c.htm"},
          {"/c.htm", "http://host/a/x.htm", "http://host/c.htm"},
          {"custom://w1", "res://status", "custom://w1"}})
        EXPECT_EQ(ResolveUrl(address, base), resolved);
    EXPECT_EQ(ScaleColorUp({200, 100, 50}, 1.5f), QColor(255, 150, 75));
    EXPECT_EQ(ScaleColorUp({0, 100, 0}, 1.4f), QColor(0, 139, 0));
}

TEST_F(Page, ColumnsGrowInTurnToTheTablesWidth) {
    // 98% of 998 is 978; less three spacings of 2 and four paddings of 3 leaves 960: 100 + 300 + 2
    // x 280.
    Show("<table width=98% cellpadding=3><tr><td>" + Box("a", 100) +
         "<td align=right valign=middle>" + Box("b", 300) +
         "<tr><td colspan=2 height=60 valign=bottom align=center>" + Box("c", 75) + "</table>" +
         Box("d", 10));
    EXPECT_EQ(viewer.Document().Items().front().width, 978);
    EXPECT_EQ(Place("a").topLeft(), QPoint(5, 5));
    EXPECT_EQ(Place("b").topLeft(), QPoint(5 + 380 + 8 + 580 - 300, 5));
    EXPECT_EQ(Place("c").topLeft(), QPoint(5 + (968 - 75) / 2, 5 + 20 + 8 + 40));
    EXPECT_EQ(Place("d").topLeft(), QPoint(0, 2 + 28 + 68));
}

TEST_F(Page, FixedColumnsShrinkFloatsIndentAndGridsFollowTheirCells) {
    Show("<table align=left width=7 height=300 cellspacing=0><tr><td></table><table cellspacing=0 "
         "width=98%><tr><td width=400 "
         "rowspan=2>" +
             Box("a", 50) +
             "<td><input type=grid name=g width=100% maxwidth=700 height=94><tr><td>" +
             Box("b", 200) + "</table>",
         1502);
    EXPECT_EQ(Place("a").x(), 7);
    EXPECT_EQ(Place("g"), QRect(407, 0, 700, 94));
    EXPECT_EQ(Place("b").topLeft(), QPoint(407, 94));
    viewer.resize(502, 600); // 490 for the table: the fixed column gives way to the other's 200
    EXPECT_EQ(Place("g"), QRect(297, 0, 200, 94));
}

TEST_F(Page, WordsFlowAndUnknownTagsVanish) {
    Show("<html><title> A &amp; B </title><!-- <b>no --><script>x<y</script><blink>one</blink>   "
         "two<br> three " +
             Box("wide", 290) + "<ul><li>four<ol><li>five</ol><li>six</ul><center>seven</center>",
         302);
    EXPECT_EQ(viewer.windowTitle(), "A & B");
    EXPECT_TRUE(Word("no").isNull() && Word("x").isNull());
    EXPECT_EQ(Word("one").height(), 15);
    EXPECT_EQ(Word("two").x(), Word("one").width() + Word(" ").width());
    EXPECT_EQ(Word("three").topLeft(), QPoint(0, 15));
    EXPECT_EQ(Place("wide").topLeft(), QPoint(0, 30));
    EXPECT_GT(Word("five").x(), Word("four").x());
    EXPECT_EQ(Word("six").x(), Word("four").x());
    EXPECT_EQ(Word("seven").x(), (300 - Word("seven").width()) / 2);
}

TEST_F(Page, InputsAnswerByNameEvenWhenTheirClickReloadsThePage) {
    std::ofstream(folder / "Form.htm") << "<input type=checkbox name=c><input type=radio name=r "
                                          "value=raw checked><input type=radio name=r "
                                          "value=hourly><input type=radio name=s checked><input "
                                          "name=t><a href=custom://awsc>stop</a>";
    viewer.show();
    viewer.Navigate("RES://pages/form.htm");
    viewer.Navigate("res://missing.htm");
    QStringList heard;
    const auto link = viewer.SubscribeCustomLink(
        [&](std::string text) { heard << QString::fromStdString(text); });
    for (const char* name : {"r", "t"})
        viewer.Subscribe(name, [&](QWidget* control) { heard << viewer.GetControlText(control); });
    viewer.Subscribe("c", [&](QWidget*) { viewer.LoadText("gone"); });

    const auto radios = viewer.findChildren<QRadioButton*>();
    radios[1]->click();
    EXPECT_TRUE(!radios[0]->isChecked() && radios[2]->isChecked());
    QTest::keyClicks(viewer.FindControlWindow("t"), "12");
    QFocusEvent leave(QEvent::FocusOut);
    QCoreApplication::sendEvent(viewer.FindControlWindow("t"), &leave);
    QTest::mouseClick(viewer.viewport(), Qt::LeftButton, {}, Word("stop").center());
    viewer.FindControl<QCheckBox>("c")->click();
    EXPECT_EQ(heard, (QStringList{"hourly", "12", "awsc"}));
    EXPECT_EQ(viewer.FindControlWindow("c"), nullptr);
}

TEST_F(Page, FormsAndPicturesTravelOverTheNetworkAndEndlessRedirectionsEnd) {
    QTcpServer server;
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    QList<QByteArray> requests;
    QObject::connect(&server, &QTcpServer::newConnection, [&] {
        QTcpSocket* peer = server.nextPendingConnection();
        QObject::connect(peer, &QTcpSocket::readyRead, [&, peer] {
            requests << peer->readAll().split('\r').front();
            peer->write(requests.back().contains("loop")
                            ? "HTTP/1.0 302 Moved\r\nLocation: /loop\r\n\r\n"
                            : "HTTP/1.0 200 OK\r\n\r\nthanks<img src=p>");
            peer->disconnectFromHost();
        });
    });
    const std::string host = "http://127.0.0.1:" + std::to_string(server.serverPort());
    Show("<form method=GET action=" + host +
         "/f?a=1><input name=t value='x y&amp;'><input type=checkbox name=no><input type=submit "
         "name=b>"
         "<select name=s><option value=1>one<option value=3 selected>three</select></form>");
    viewer.Navigate(host + "/loop");
    EXPECT_GE(requests.size(), 11); // one that meets a closing connection is sent again
    viewer.Navigate("Submit(0)");
    EXPECT_TRUE(requests.contains("GET /f?a=1&t=x+y%26&s=3 HTTP/1.1"));
    EXPECT_TRUE(QTest::qWaitFor(
        [&] { return viewer.Document().Items().back().Box().size() == QSize(60, 40); }, 60'000))
        << "no picture";
    viewer.LoadText("<img src=" + host + "/late>"); // the viewer ends before it has come
}

TEST_F(Page, NoPageIsAnError) {
    const std::vector<std::string> pieces = {"<table width=99999 border=9999 cellpadding=99999>",
                                             "<table align=right width=-5%>",
                                             "<tr>",
                                             "<td colspan=5000 rowspan=7 width=90%>",
                                             "<td width=20000 height=20000>",
                                             "</table>",
                                             "<ul><li>",
                                             "<ol>",
                                             "<pre>\t\r\n",
                                             "<blockquote>",
                                             "<div align=justify>",
                                             "<p align=right>",
                                             "<h1>",
                                             "<font size=-999>",
                                             "<img src=res://x align=left width=9>",
                                             "<select><option>",
                                             "<textarea rows=-1>",
                                             "<input type=grid width=500%>",
                                             "<hr>",
                                             "<br clear>",
                                             "word ",
                                             "&#99999999999",
                                             "<",
                                             "<title",
                                             "<a href='"};
    std::mt19937 random(7);
    for (int round = 0; round < 30; ++round) {
        std::string html;
        for (int i = 0; i < 25; ++i) html += pieces[random() % pieces.size()];
        Show(html, 300);
        viewer.viewport()->repaint();
    }
    Show(QString("<table><tr><td>x").repeated(200).toStdString());
}

TEST(TabFrame, AViewOutlivesItsTab) {
    CTabSDIFrameWnd frame;
    QWidget *first = new QWidget, *second = new QWidget;
    frame.AddTab("One", "", first);
    frame.AddTab("Two", "", second);
    EXPECT_EQ(frame.GetActiveView(), second);
    EXPECT_FALSE(frame.SelectTab(2));
    frame.RemoveTab(frame.FindTab("Two"));
    EXPECT_TRUE(frame.GetActiveView() == first && second->isHidden());
    frame.AddTab("Two", "", second);
    EXPECT_TRUE(first->isHidden() && !second->isHidden());
}

} // namespace
