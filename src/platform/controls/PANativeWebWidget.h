#pragma once

#include "platform/controls/PANativePeer.h"

class PAWebView;

// A page of the web. The program sets Qt::AA_ShareOpenGLContexts before its QApplication exists, or the
// browser draws slowly.
class PANativeWebWidget : public PANativePeer<PKNativeWebWidget> {
public:
    void loadUrl(std::string_view) override;
    void loadHTML(std::string_view) override;

protected:
    QWidget* makeWindow(QWidget& parent) override;

private:
    PAWebView* view(); // null where the browser is missing

    QPointer<QWidget> _view;
};
