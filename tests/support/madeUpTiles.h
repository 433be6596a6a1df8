#pragma once

#include "support/StandInServer.h"

#include <QBuffer>
#include <QPainter>

inline const std::string tileRoute = R"(/(\d+)/(\d+)/(\d+)\.png)";

// Fields, a lake and two roads that go on in the next tile.
inline std::string madeUpTile()
{
    QImage image(256, 256, QImage::Format_RGB32);
    image.fill(QColor(0xF2EFE9));
    QPainter painter(&image);
    painter.fillRect(20, 150, 90, 80, QColor(0xB5D6A0));
    painter.fillRect(150, 30, 70, 50, QColor(0xA8CFE0));
    painter.fillRect(0, 120, 256, 5, Qt::white);
    painter.fillRect(128, 0, 4, 256, QColor(0xF7D9A0));
    painter.end();
    QBuffer bytes;
    bytes.open(QBuffer::WriteOnly);
    image.save(&bytes, "PNG");
    return bytes.data().toStdString();
}
