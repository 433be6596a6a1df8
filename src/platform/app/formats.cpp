#include "platform/app/formats.h"

#include "core/text/text.h"
#include "core/time/fullYear.h"
#include "platform/app/PACoreApp.h"
#include "platform/qtTexts.h"

#include <QDate>
#include <QRegularExpression>

namespace {
constexpr std::string_view curlyApostrophe = "\u2019";

// Replaces the no-break spaces in numbers and times: nobody types them, and systems write different ones.
QString withPlainBlanks(QString text)
{
    constexpr QChar noBreakSpace(0x00A0), narrowNoBreakSpace(0x202F);
    return text.replace(noBreakSpace, ' ').replace(narrowNoBreakSpace, ' ');
}

QDate toQDate(const PKDate& date)
{
    return QDate(int(date.year()), int(date.month()), int(date.day()));
}

PKDate fromQDate(QDate date)
{
    return date.isValid() && date.year() > 0
        ? PKDate(uint32_t(date.year()), uint32_t(date.month()), uint32_t(date.day()))
        : PKDate();
}

std::string formatDate(const PKDate& date, const QString& format)
{
    return userFormats().locale.toString(toQDate(date), format).toStdString();
}

std::string formatTime(const PKTime& time, const QString& format)
{
    const QTime clock(int(time.hour()), int(time.minute()), int(time.second()), int(time.millisecond()));
    return userFormats().locale.toString(clock, format).toStdString();
}

// The three numbers of "27.04.2018"; false when the text holds anything else.
bool splitNumericDate(const QString& text, QStringList& numbers)
{
    static const QRegularExpression threeNumbers(
        "^\\x{200F}?(\\d{1,4})[-./\\s\\x{200F}]+(\\d{1,2})[-./\\s\\x{200F}]+(\\d{1,4})\\.?\\s*$",
        QRegularExpression::UseUnicodePropertiesOption);
    const auto match = threeNumbers.match(text);
    numbers = match.capturedTexts().mid(1);
    return match.hasMatch();
}

uint32_t numberOf(const QString& digits)
{
    uint32_t number = 0;
    for (const QChar digit : digits)
        number = number * 10 + uint32_t(digit.digitValue());
    return number;
}
} // namespace

UserFormats::UserFormats()
    : locale(QLocale::system())
{
    if (locale.language() == QLocale::C)
        locale = QLocale(QLocale::English, QLocale::UnitedStates);
    marks.decimalPoint = locale.decimalPoint().toStdString();
    marks.thousandsSeparator = withPlainBlanks(locale.groupSeparator()).toStdString();

    // With "yy", a birthday in 1948 would be read again as one in 2048.
    shortDate = withPlainBlanks(locale.dateFormat(QLocale::ShortFormat));
    if (!shortDate.contains("yyyy"))
        shortDate.replace("yy", "yyyy");
    // Arabic dates hold marks by which what follows runs from the right. They suit Arabic digits alone: with
    // others, 2/1/2027 would read "22027/1/".
    constexpr QChar rightToLeftMark(0x200F);
    if (locale.zeroDigit() == "0")
        shortDate.remove(rightToLeftMark);
    for (const QChar letter : shortDate)
        if (QString("yMd").contains(letter) && !dateOrder.contains(letter))
            dateOrder += letter;
    longDate = withPlainBlanks(locale.dateFormat(QLocale::LongFormat));
    // Day and month out of "dddd, d. MMMM yyyy" or "yyyy年M月d日dddd"
    dayAndMonth = QRegularExpression("\\bd{1,2}\\b.*\\bM+|\\bM+\\b.*?\\bd{1,2}\\b[^\\s,d]*")
                      .match(longDate)
                      .captured();

    // Qt does not know the sign "B", for "in the morning, at noon".
    shortTime = withPlainBlanks(locale.timeFormat(QLocale::ShortFormat)).replace('B', "AP ");
    // The short form with seconds: long forms name a zone, which no time of day has, and in Korean and French
    // use words, which no field has room for.
    longTime = QString(shortTime).replace(QRegularExpression("(\\W)(mm?)"), "\\1\\2\\1ss");
}

const UserFormats& userFormats()
{
    static const UserFormats formats;
    return formats;
}

std::string PACoreApp::friendlyDateText(const PKDate& date) const
{
    const int daysAgo = int(now().date.dayNumber()) - int(date.dayNumber());
    if (daysAgo == 0)
        return "Today";
    if (daysAgo == 1)
        return "Yesterday";
    return daysAgo > 1 && daysAgo < 7 ? dayName(date, false) : shortDateText(date);
}

std::string PACoreApp::longDateText(const PKDate& date) const
{
    return formatDate(date, userFormats().longDate);
}

std::string PACoreApp::shortDateText(const PKDate& date) const
{
    return formatDate(date, userFormats().shortDate);
}

std::string PACoreApp::longTimeText(const PKTime& time) const
{
    return formatTime(time, userFormats().longTime);
}

std::string PACoreApp::shortTimeText(const PKTime& time) const
{
    return formatTime(time, userFormats().shortTime);
}

std::string PACoreApp::dayName(const PKDate& date, bool abbreviated) const
{
    const int day = date.weekday() == 0 ? 7 : int(date.weekday());
    return userFormats()
        .locale.standaloneDayName(day, abbreviated ? QLocale::ShortFormat : QLocale::LongFormat)
        .toStdString();
}

std::string PACoreApp::monthName(const PKDate& date, bool abbreviated) const
{
    return userFormats()
        .locale
        .standaloneMonthName(int(date.month()), abbreviated ? QLocale::ShortFormat : QLocale::LongFormat)
        .toStdString();
}

PKDate PACoreApp::parseDate(std::string_view text) const
{
    const UserFormats& formats = userFormats();
    const QString wide = withPlainBlanks(toQString(text)).trimmed();
    if (QStringList numbers; splitNumericDate(wide, numbers)) {
        // A year of four digits in front can mean only one order, whatever the user's is.
        const QString order = numbers[0].size() == 4 ? "yMd" : formats.dateOrder;
        const QString& year = numbers[order.indexOf('y')];
        return PKDate(fullYear(numberOf(year), size_t(year.size())), numberOf(numbers[order.indexOf('M')]),
            numberOf(numbers[order.indexOf('d')]));
    }
    // "27. April 2018", "27 de abril de 2018"
    static const QString withoutWeekday
        = QString(formats.longDate).remove(QRegularExpression(",? ?dddd,? ?")).trimmed();
    for (const QString& format : { formats.shortDate, formats.longDate, withoutWeekday,
             QString("d MMMM yyyy"), QString("d MMM yyyy"), QString("MMMM d, yyyy"), QString("MMM d, yyyy") })
        if (const PKDate date = fromQDate(formats.locale.toDate(wide, format)); date.isSet())
            return date;
    return PKDate();
}

double PACoreApp::parseLocalDouble(std::string_view text) const
{
    const PKNumberMarks& marks = userFormats().marks;
    std::string number = withPlainBlanks(toQString(text)).toStdString();
    replaceAll(number, marks.thousandsSeparator, "");
    if (marks.thousandsSeparator == curlyApostrophe)
        replaceAll(number, "'", "");
    replaceAll(number, marks.decimalPoint, ".");
    return parseDouble(number);
}

std::string PACoreApp::formatNumber(double value, int places, bool plus, bool grouped, bool blankZeros) const
{
    return ::formatNumber(value, places, plus, grouped, blankZeros, userFormats().marks);
}

std::string PACoreApp::trimNumberZeros(std::string_view number) const
{
    const std::string& point = userFormats().marks.decimalPoint;
    // The zero at the end of 1.5e+20 counts.
    if (number.find(point) != number.npos && number.find('e') == number.npos) {
        number = number.substr(0, number.find_last_not_of('0') + 1);
        if (number.ends_with(point))
            number.remove_suffix(point.size());
    }
    return std::string(number);
}

std::string PACoreApp::decimalPoint() const
{
    return userFormats().marks.decimalPoint;
}

std::string PACoreApp::thousandsSeparator() const
{
    return userFormats().marks.thousandsSeparator;
}
