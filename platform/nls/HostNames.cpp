/*
 * Qt encodes a UTF-8 host name in ASCII: "bücher" becomes "xn--bcher-kva".
 */
#include "platform/HostNames.h"

#include <QUrl>

std::string AsciiHostName(std::string_view name) {
  return QUrl::toAce(QString::fromUtf8(name.data(), static_cast<qsizetype>(name.size()))).toStdString();
}
