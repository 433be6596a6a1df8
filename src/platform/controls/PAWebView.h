#pragma once

#include <QWidget>

#include <functional>

// The browser. It is larger than the whole program, so it lives in a library of its own, which is loaded for
// the first page.
class PAWebView : public QWidget {
public:
    using QWidget::QWidget;
    virtual void load(const QUrl&) = 0;
    virtual void setHtml(const QString&) = 0;

    std::function<void(const QString& reason)> onFailure;
};

extern "C" PAWebView* makeWebView(QWidget* parent);
