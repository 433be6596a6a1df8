/*
 * Shows the web page at the address in the panel's definition, and a page built here in its place
 * when the address is blank or the web widget reports a failure. Loading starts when a notice
 * tells that a document is shown or that the definition has changed. The failure page carries its
 * style, picture and message in its own text.
 */
#include "panels/webpage/PKDocumentPanel.h"

#include "charts/definitions/panelKinds.h"
#include "core/app/PKNotices.h"
#include "core/encoding/base64.h"
#include "panels/panelNotices.h"

namespace {
constexpr std::string_view failureStyle
    = ".container { text-align:center; }"
      ".inlineblock { display: inline-block; zoom: 1; display*: inline; width: 50%; }"
      "body { font-size:0.9em; background-color: black; color: white; "
      "font-family: 'Helvetica Neue', Helvetica, Arial, sans-serif; }"
      "a { color:white; }"
      "h1 { font-size:1.3em; margin:20 0 5 0; }"
      "ul { margin: 0 0 0 0; }"
      "li { margin: 0 0 3px 0; }";

std::string escapedForHtml(std::string_view plain)
{
    std::string text(plain);
    // The ampersand goes first, or those that the next two lines add would be escaped again and
    // the reader would see the entity instead of the sign. Quotation marks stay as they are, so
    // the result fits between tags but not into an attribute.
    replaceAll(text, "&", "&amp;");
    replaceAll(text, "<", "&lt;");
    replaceAll(text, ">", "&gt;");
    return text;
}

// The mark as data: a page that is given as a text may load no file.
std::string addressOfMark()
{
    const PKApp& app = *PKApp::current();
    std::string drawing, error;
    // A drawing that cannot be read gives an empty address, and the message is shown without it.
    if (!app.readFile(
            app.joinPath(app.joinPath(app.programDataFolder(), "images"), "zeq4.svg"), drawing, error))
        return {};
    return "data:image/svg+xml;base64," + encodeBase64(drawing);
}
} // namespace

std::string failurePage(std::string_view message)
{
    // The style goes in as an argument because it contains a percent sign, in "50%", that would be
    // taken for a format if it stood in this string.
    return formatString(R"(<html><head><style media="screen" type="text/css">%s</style></head><body>)"
                        R"(<div class="container"><div class="inlineblock"><img src="%s"></div></div>)"
                        R"(<hr style="min-height:2px; border:none; background:grey"><p>%s</p></body></html>)",
        failureStyle, addressOfMark(), escapedForHtml(message));
}

PKDocumentPanel::PKDocumentPanel(PKCustomWidget* parent)
    : PKCustomWidget("PANativeCustomWidget", parent)
    , _web(make<PKWebWidget>(""))
{
}

const PKActionMap& PKDocumentPanel::actionMap() const
{
    // The sender's name is empty because the constructor makes the web widget without one.
    static constexpr PKActionEntry entries[] = {
        { "", "failed", actionHandler<&PKDocumentPanel::showFailure> },
    };
    static const PKActionMap map { &PKCustomWidget::actionMap(), entries };
    return map;
}

void PKDocumentPanel::onUpdate(int noticeFlags, const PKObject* hint)
{
    if (!PKApp::current()->isMainThread())
        return;
    if ((noticeFlags & Notice::documentShown) || isChangeOfDefinition(noticeFlags, hint, *this))
        loadPage();
    PKCustomWidget::onUpdate(noticeFlags, hint);
}

void PKDocumentPanel::loadPage()
{
    const auto* const definition = dynamic_cast<const PKDocumentPanelConfig*>(panelConfig());
    if (!definition || !_web.nativeWidget())
        return;
    if (PKApp::current()->isBlank(definition->url()))
        showFailure("No address is set. Choose Configure... to enter one.");
    else
        _web.nativeWidget()->loadUrl(definition->url());
}

void PKDocumentPanel::showFailure(std::string_view message)
{
    if (auto* peer = _web.nativeWidget())
        peer->loadHTML(failurePage(message));
}
