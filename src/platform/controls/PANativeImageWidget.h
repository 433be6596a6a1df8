/*
 * Declares a control for a person's picture in two parts: a Qt window that keeps the image and
 * paints it, and a peer that loads the image and passes it on.
 */
#pragma once

#include "platform/controls/PANativePeer.h"

#include <QImage>
#include <QUrl>

class PAImageWindow : public QWidget {
public:
    explicit PAImageWindow(QWidget* parent)
        : QWidget(parent)
    {
    }
    void setBackgroundColor(const QColor&);
    void setPicture(QImage);

protected:
    void paintEvent(QPaintEvent*) override;

private:
    QColor _backgroundColor = Qt::black;
    // Null until a picture has been loaded; until then just the background is painted.
    QImage _picture;
};

class PANativeImageWidget : public PANativePeer<PKNativeImageWidget, PAImageWindow> {
public:
    // Empty without an address for pictures of people: then nobody's e-mail address goes anywhere.
    static QUrl avatarUrl(std::string_view email, int size);

    void loadAvatar(std::string_view email, int size) override;
    void setBackgroundColor(const PKColor&) override;

protected:
    PAImageWindow* makeWindow(QWidget& parent) override;
};
