#include "core/app/documentationPath.h"
#include "core/text/text.h"
#include "platform/app/PAApp.h"
#include "platform/controls/PANativeCustomWidget.h"
#include "platform/controls/windowInFront.h"
#include "platform/drawing/PAImage.h"
#include "platform/qtTexts.h"
#include "widgets/dialogs/PKNativeColorPage.h"
#include "widgets/interfaceColors.h"

#include <QApplication>
#include <QClipboard>
#include <QDesktopServices>
#include <QFileDialog>
#include <QFileInfo>
#include <QLabel>
#include <QLayout>
#include <QMessageBox>
#include <QProcess>
#include <QPushButton>
#include <QStandardPaths>
#include <QUrl>

namespace {
constexpr std::string_view deviceAgent = "qmDeviceAgent";
constexpr size_t mostButtons = 3;

QString dialogTitle(std::string_view title)
{
    return title.empty() ? QCoreApplication::applicationName() : toQString(title);
}

// Qt makes a message box no wider than the screen. Without a monitor that is 0 pixels, and the box would not
// even appear when somebody connects to the session later.
class AlertBox : public QMessageBox {
public:
    using QMessageBox::QMessageBox;

protected:
    bool event(QEvent* event) override
    {
        const bool isHandled = QMessageBox::event(event);
        // Qt has sized the box at these two. After others it may be deleted already.
        const bool isSized = event->type() == QEvent::Show || event->type() == QEvent::LayoutRequest;
        constexpr int usualWidth = 500;
        if (isSized && width() == 0)
            setFixedSize(usualWidth, layout()->totalHeightForWidth(usualWidth));
        return isHandled;
    }
};

// Shows a question inside the box: the title bar would cut it short, with the name of what the answer is
// about.
void setAlertTexts(QMessageBox& box, std::string_view title, std::string_view text)
{
    const bool isQuestion = title.ends_with('?');
    box.setWindowTitle(dialogTitle(isQuestion ? std::string_view() : title));
    box.setText(toQString(isQuestion ? title : text));
    if (isQuestion) {
        box.setInformativeText(toQString(text));
        const PAFont& bold = platformFont(PKApp::current()->font(100, true, false, false)).forText(title);
        box.setStyleSheet(
            QString("#qt_msgbox_label { font-weight: %1 }").arg(int(bold.typeface().font.weight())));
    }
    for (QLabel* const label : box.findChildren<QLabel*>())
        label->setTextFormat(Qt::PlainText); // names of people and files are no markup
}

QString dialogFilter(std::string_view filter)
{
    return filter.empty() ? "All Files (*)" : toQString(filter);
}
} // namespace

void PAApp::showError(std::string_view text)
{
    if (isMainThread())
        alert("ZEQ4", text, {});
    else
        callWhenNobodyTypes([this, text = std::string(text)] { showError(text); });
}

int PAApp::alert(std::string_view title, std::string_view text, std::string_view buttons)
{
    auto titles = splitString(buttons, '|');
    const bool ownButtons = !titles.empty();
    if (!ownButtons)
        titles.emplace_back("OK");
    titles.resize(std::min(titles.size(), mostButtons));
    if (!_isAttended) {
        PKApp::showError(text);
        logText(text);
        return int(titles.size()) - 1;
    }

    // The window in front may close meanwhile, and takes the box with it.
    const QPointer<QMessageBox> box = new AlertBox(windowInFront());
    setAlertTexts(*box, ownButtons ? title : std::string_view(), text);
    PAImage picture;
    picture.loadNamedImage(titles.size() > 1 ? "question" : "attention", paletteColor(InterfaceColor::text));
    const double scale = box->devicePixelRatioF();
    QPixmap icon
        = QPixmap::fromImage(picture.pixels(QSizeF(picture.width(), picture.height()).toSize() * scale));
    icon.setDevicePixelRatio(scale);
    box->setIconPixmap(icon);
    std::vector<QAbstractButton*> choices;
    for (const std::string& button : titles) {
        // One role for all buttons keeps them in this order on every desktop.
        QPushButton* const choice
            = box->addButton(toQString(button).replace('&', "&&"), QMessageBox::AcceptRole);
        choices.push_back(choice);
        // The last choice changes least, so Return and Escape mean that.
        box->setDefaultButton(choice);
        box->setEscapeButton(choice);
    }
    box->exec();
    const auto chosen = std::ranges::find(choices, box ? box->clickedButton() : nullptr);
    if (box)
        box->deleteLater();
    return int((chosen == choices.end() ? choices.end() - 1 : chosen) - choices.begin());
}

std::string PAApp::fileDialog(
    bool save, std::string_view title, std::string_view filter, std::string_view path)
{
    const auto ask = save ? &QFileDialog::getSaveFileName : &QFileDialog::getOpenFileName;
    return ask(windowInFront(), dialogTitle(title), toQString(path), dialogFilter(filter), nullptr, {})
        .toStdString();
}

std::string PAApp::folderDialog(std::string_view title, std::string_view path)
{
    return QFileDialog::getExistingDirectory(
        windowInFront(), title.empty() ? "Select Folder" : toQString(title), toQString(path))
        .toStdString();
}

// Opens web pages and the program's own documentation, but no file that would run: addresses come with charts
// and workouts that strangers have made.
void PAApp::openUrl(std::string_view address)
{
    const QUrl url(toQString(address));
    if (url.scheme() == "http" || url.scheme() == "https") {
        QDesktopServices::openUrl(url);
        return;
    }
    constexpr std::string_view fileScheme = "file://";
    if (!address.starts_with(fileScheme))
        return;
    // Most callers just put the scheme before a path.
    const std::string plain = fullPath(address.substr(fileScheme.size()));
    const std::string path = fileExists(plain) ? plain : fullPath(url.toLocalFile().toStdString());
    if (!fileExists(path) || !isPathInFolder(path, documentationPath()))
        return;
    QDesktopServices::openUrl(QUrl::fromLocalFile(toQString(path)));
    // ChromeOS' browser sees few files of the Linux inside, and nothing tells whether it shows this one.
    if (qEnvironmentVariableIsSet("SOMMELIER_VERSION"))
        showError("Your Chromebook's browser may not show this page. Inside Linux it lies here:\n\n" + path);
}

void PAApp::runDeviceAgent()
{
    const QString program = QStandardPaths::findExecutable(toQString(deviceAgent));
    if (program.isEmpty()) {
        alert("Dudaze Razud was not found on your computer.",
            "You must install Dudaze Razud before you can use this feature. Please visit the web site of "
            "CobaltMeadows to download and install Dudaze Razud.",
            {});
        return;
    }
    QProcess::startDetached(program, { "-ZEQ4" });
}

void PAApp::copyTextToClipboard(std::string_view text)
{
    QGuiApplication::clipboard()->setText(toQString(text));
}

PKWidgetBase* PAApp::findDialog(std::string_view name) const
{
    for (QWidget* const window : QApplication::topLevelWidgets()) {
        const auto* drawn = dynamic_cast<PACustomWindow*>(window);
        if (drawn && window->windowType() == Qt::Dialog && drawn->owner() && drawn->owner()->name() == name)
            return drawn->owner();
    }
    return nullptr;
}

void PAApp::showNativeColors()
{
    PKNativeColorPage::show(nullptr);
}
