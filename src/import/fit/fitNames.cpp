/*
 * Turns the numbers that FIT files hold for makers, products and swim strokes into texts, from
 * constant tables sorted by number. Every lookup ends in findName, a binary search that gives an
 * empty text for an unknown number. A product number has a meaning only together with its maker,
 * so the maker's own table is picked first and then searched. Makers and products pass the empty
 * text on to the caller, while an unknown stroke gets a text made from its number.
 */
#include "import/fit/fitNames.h"

#include "core/text/formatString.h"

#include <algorithm>
#include <span>

namespace {

// One row of a table. The text views a string literal, which lives as long as the program, so
// callers may keep what the lookups return.
struct Name {
    uint16_t number;
    std::string_view text;
};

// Other parts of the program compare these texts, so they stay as they are. All tables ascend.
constexpr Name manufacturers[] = {
    { 1, "Garmin" },
    { 2, "Garmin" },
    { 3, "Zephyr" },
    { 4, "Dayton" },
    { 5, "IDT" },
    { 6, "SRM" },
    { 7, "Quarq" },
    { 8, "iBike" },
    { 9, "Saris" },
    { 10, "Spark" },
    { 11, "Tanita" },
    { 12, "Echowell" },
    { 13, "Dynastream OEM" },
    { 14, "Nautilus" },
    { 15, "Dynastream" },
    { 16, "Timex" },
    { 17, "Metrigear" },
    { 18, "Xelic" },
    { 19, "Beurer" },
    { 20, "Cardiosport" },
    { 21, "A and D" },
    { 22, "Hmm" },
    { 23, "Suunto" },
    { 24, "Elektronik" },
    { 25, "Gpulse" },
    { 26, "Cleanmobile" },
    { 27, "Pedalbrain" },
    { 28, "Orvindale" },
    { 29, "Saxonar" },
    { 30, "Lemond Fitness" },
    { 31, "Dexcom" },
    { 32, "Wahoo" },
    { 33, "Octane" },
    { 34, "Archinoetics" },
    { 35, "Hurt Box" },
    { 36, "Citizen Systems" },
    { 37, "Magellan" },
    { 38, "Osynce" },
    { 39, "Holux" },
    { 40, "Concept2" },
    { 42, "One Giant Leap" },
    { 43, "Ace Sensor" },
    { 44, "Brim Brothers" },
    { 45, "Xplova" },
    { 46, "PErception" },
    { 47, "BF1 Systems" },
    { 48, "Pioneer" },
    { 49, "Spantec" },
    { 50, "Metalogics" },
    { 51, "4IIIIS" },
    { 52, "Seiko" },
    { 53, "Seiko OEM" },
    { 54, "Ifor" },
    { 55, "Maxwell" },
    { 56, "Startrac" },
    { 57, "Breakaway" },
    { 58, "ALatech" },
    { 59, "MIO" },
    { 60, "Rotor" },
    { 61, "Geonaute" },
    { 62, "IdBike" },
    { 63, "Specialized" },
    { 64, "Wtek" },
    { 65, "Physical Enterprises" },
    { 66, "North Pole" },
    { 67, "Bkool" },
    { 68, "Cateye" },
    { 69, "Stages" },
    { 70, "Sigma Sport" },
    { 71, "TomTom" },
    { 72, "Peripedal" },
    { 73, "WattBike" },
    { 76, "Moxy" },
    { 77, "Ciclosport" },
    { 78, "Powerbahn" },
    { 79, "Acorn Projects" },
    { 255, "Development" },
    { 5759, "Actigraph" },
};

// The numbers have gaps, as from 14 to 473, and one in a gap has no name. 0xFFFF, the default of
// FitDeviceIdentity::product, has a row, so for this maker an unset product gives INVALID and not
// an empty text.
constexpr Name garminProducts[] = {
    { 1, "HRM1" },
    { 2, "AXH01" },
    { 3, "AXB01" },
    { 4, "AXB02" },
    { 5, "HRM2SS" },
    { 6, "DSI_ALF02" },
    { 7, "HRM3SS" },
    { 8, "HRM_RUN_SINGLE_BYTE_PRODUCT_ID" },
    { 9, "BSM" },
    { 10, "BCM" },
    { 11, "AXS01" },
    { 12, "HRM_TRI_SINGLE_BYTE_PRODUCT_ID" },
    { 14, "FR225_SINGLE_BYTE_PRODUCT_ID" },
    { 473, "FR301_CHINA" },
    { 474, "FR301_JAPAN" },
    { 475, "FR301_KOREA" },
    { 494, "FR301_TAIWAN" },
    { 717, "FR405" },
    { 782, "FR50" },
    { 987, "FR405_JAPAN" },
    { 988, "FR60" },
    { 1011, "DSI_ALF01" },
    { 1018, "FR310XT" },
    { 1036, "EDGE500" },
    { 1124, "FR110" },
    { 1169, "EDGE800" },
    { 1199, "EDGE500_TAIWAN" },
    { 1213, "EDGE500_JAPAN" },
    { 1253, "CHIRP" },
    { 1274, "FR110_JAPAN" },
    { 1325, "EDGE200" },
    { 1328, "FR910XT" },
    { 1333, "EDGE800_TAIWAN" },
    { 1334, "EDGE800_JAPAN" },
    { 1341, "ALF04" },
    { 1345, "FR610" },
    { 1360, "FR210_JAPAN" },
    { 1380, "VECTOR_SS" },
    { 1381, "VECTOR_CP" },
    { 1386, "EDGE800_CHINA" },
    { 1387, "EDGE500_CHINA" },
    { 1410, "FR610_JAPAN" },
    { 1422, "EDGE500_KOREA" },
    { 1436, "FR70" },
    { 1446, "FR310XT_4T" },
    { 1461, "AMX" },
    { 1482, "FR10" },
    { 1497, "EDGE800_KOREA" },
    { 1499, "SWIM" },
    { 1537, "FR910XT_CHINA" },
    { 1551, "FENIX" },
    { 1555, "EDGE200_TAIWAN" },
    { 1561, "EDGE510" },
    { 1567, "EDGE810" },
    { 1570, "TEMPE" },
    { 1600, "FR910XT_JAPAN" },
    { 1623, "FR620" },
    { 1632, "FR220" },
    { 1664, "FR910XT_KOREA" },
    { 1688, "FR10_JAPAN" },
    { 1721, "EDGE810_JAPAN" },
    { 1735, "VIRB_ELITE" },
    { 1736, "EDGE_TOURING" },
    { 1742, "EDGE510_JAPAN" },
    { 1743, "HRM_TRI" },
    { 1752, "HRM_RUN" },
    { 1765, "FR920XT" },
    { 1821, "EDGE510_ASIA" },
    { 1822, "EDGE810_CHINA" },
    { 1823, "EDGE810_TAIWAN" },
    { 1836, "EDGE1000" },
    { 1837, "VIVO_FIT" },
    { 1853, "VIRB_REMOTE" },
    { 1885, "VIVO_KI" },
    { 1903, "FR15" },
    { 1907, "VIVO_ACTIVE" },
    { 1918, "EDGE510_KOREA" },
    { 1928, "FR620_JAPAN" },
    { 1929, "FR620_CHINA" },
    { 1930, "FR220_JAPAN" },
    { 1931, "FR220_CHINA" },
    { 1936, "APPROACH_S6" },
    { 1956, "VIVO_SMART" },
    { 1967, "FENIX2" },
    { 1988, "EPIX" },
    { 2050, "FENIX3" },
    { 2052, "EDGE1000_TAIWAN" },
    { 2053, "EDGE1000_JAPAN" },
    { 2061, "FR15_JAPAN" },
    { 2067, "EDGE520" },
    { 2070, "EDGE1000_CHINA" },
    { 2072, "FR620_RUSSIA" },
    { 2073, "FR220_RUSSIA" },
    { 2079, "VECTOR_S" },
    { 2100, "EDGE1000_KOREA" },
    { 2130, "FR920XT_TAIWAN" },
    { 2131, "FR920XT_CHINA" },
    { 2132, "FR920XT_JAPAN" },
    { 2134, "VIRBX" },
    { 2135, "VIVO_SMART_APAC" },
    { 2140, "ETREX_TOUCH" },
    { 2147, "EDGE25" },
    { 2148, "FR25" },
    { 2150, "VIVO_FIT2" },
    { 2153, "FR225" },
    { 2156, "FR630" },
    { 2157, "FR230" },
    { 2160, "VIVO_ACTIVE_APAC" },
    { 2161, "VECTOR_2" },
    { 2162, "VECTOR_2S" },
    { 2172, "VIRBXE" },
    { 2173, "FR620_TAIWAN" },
    { 2174, "FR220_TAIWAN" },
    { 2175, "TRUSWING" },
    { 2188, "FENIX3_CHINA" },
    { 2189, "FENIX3_TWN" },
    { 2192, "VARIA_HEADLIGHT" },
    { 2193, "VARIA_TAILLIGHT_OLD" },
    { 2204, "EDGE_EXPLORE_1000" },
    { 2219, "FR225_ASIA" },
    { 2225, "VARIA_RADAR_TAILLIGHT" },
    { 2226, "VARIA_RADAR_DISPLAY" },
    { 2238, "EDGE20" },
    { 2262, "D2_BRAVO" },
    { 2266, "APPROACH_S20" },
    { 2276, "VARIA_REMOTE" },
    { 2327, "HRM4_RUN" },
    { 2337, "VIVO_ACTIVE_HR" },
    { 2347, "VIVO_SMART_GPS_HR" },
    { 2348, "VIVO_SMART_HR" },
    { 2368, "VIVO_MOVE" },
    { 2398, "VARIA_VISION" },
    { 2406, "VIVO_FIT3" },
    { 2413, "FENIX3_HR" },
    { 2429, "INDEX_SMART_SCALE" },
    { 2431, "FR235" },
    { 2441, "OREGON7XX" },
    { 2444, "RINO7XX" },
    { 2496, "NAUTIX" },
    { 2530, "EDGE820" },
    { 2531, "EDGE_EXPLORE_820" },
    { 10007, "SDM4" },
    { 10014, "EDGE_REMOTE" },
    { 20119, "TRAINING_CENTER" },
    { 65531, "CONNECTIQ_SIMULATOR" },
    { 65532, "ANDROID_ANTPLUS_PLUGIN" },
    { 65534, "CONNECT" },
    { 0xFFFF, "INVALID" },
};

constexpr Name jouleProducts[] = {
    { 14, "Joule 2.0" },
    { 15, "Joule 3.0" },
    { 18, "Joule 1.0" },
    { 19, "Joule GPS" },
};

// This 255 is a product of maker 16 and has nothing to do with maker 255 in the first table. The
// conversion of records tests for the same pair.
constexpr Name timexProducts[] = {
    { 255, "Run Trainer 2.0" },
};

constexpr Name magellanProducts[] = {
    { 1580, "Switch" },
    { 1590, "Switch Up" },
};

constexpr Name osynceProducts[] = {
    { 1, "navi2coach" },
};

constexpr Name cateyeProducts[] = {
    { 21, "MSC-xxx" },
    { 22, "MSC-2Dx" },
    { 23, "MSC-3Dx" },
    { 24, "CC-TR100" },
    { 25, "MSC-CYxxx" },
    { 26, "MSC-CY200" },
    { 27, "MSC-CY300" },
    { 28, "Stealth 10" },
    { 29, "Stealth 50" },
    { 30, "CC_RD500B" },
    { 31, "CC-xx100" },
    { 32, "CC-PW100" },
};

// Strokes count from 0, so 0 is a real stroke here and cannot stand for a missing one.
constexpr Name swimStrokes[] = {
    { 0, "Freestyle" },
    { 1, "Back Stroke" },
    { 2, "Breast Stroke" },
    { 3, "Butterfly" },
    { 4, "Drill" },
    { 5, "Mixed" },
    { 6, "Medley" },
};

// Ties a maker to its products. The span refers to one of the arrays above without copying it.
struct ProductTable {
    uint16_t manufacturer;
    std::span<const Name> products;
};

// Makers without a row have no product names. Maker 2 is called Garmin, too, but has none: product
// 1036 is EDGE500 under maker 1 and empty under maker 2. The lookup goes through these rows one by
// one, so it does not depend on their order.
constexpr ProductTable productTables[] = {
    { 1, garminProducts },
    { 9, jouleProducts },
    { 16, timexProducts },
    { 37, magellanProducts },
    { 38, osynceProducts },
    { 68, cateyeProducts },
};

// Equal neighbours pass as well: if a number stood twice, the lookup would give the text of the
// first row.
constexpr bool isAscending(std::span<const Name> names)
{
    return std::ranges::is_sorted(names, {}, &Name::number);
}
// Stops the build when a row is out of place, as a binary search could then miss numbers that are
// in the table. A new product table is checked as soon as it is listed in productTables.
static_assert(isAscending(manufacturers) && isAscending(swimStrokes)
    && std::ranges::all_of(productTables, isAscending, &ProductTable::products));

std::string_view findName(std::span<const Name> names, uint16_t number)
{
    // Lands on the first row whose number is not smaller, which need not be the one sought: 41
    // among the makers lands on 42.
    const auto found = std::ranges::lower_bound(names, number, {}, &Name::number);
    // The end must be ruled out before the row is read: 6000 lies beyond the last maker, 5759.
    // Without the comparison of the numbers, maker 41 would be called One Giant Leap.
    return found != names.end() && found->number == number ? found->text : std::string_view();
}

} // namespace

std::string_view fitManufacturerName(uint16_t manufacturer)
{
    return findName(manufacturers, manufacturer);
}

std::string_view fitProductName(uint16_t manufacturer, uint16_t product)
{
    const auto table = std::ranges::find(productTables, manufacturer, &ProductTable::manufacturer);
    // The caller cannot tell an unlisted maker from an unlisted product: maker 200 has no table,
    // and product 16 of maker 9 lands on 18 in its table, yet both give an empty text.
    return table == std::end(productTables) ? std::string_view() : findName(table->products, product);
}

std::string fitSwimStrokeName(uint8_t stroke)
{
    const std::string_view name = findName(swimStrokes, stroke);
    // An empty name can mean "not found" because no stroke in the table has an empty text. Stroke
    // 7 becomes FIT_SWIM_STROKE_7, so unknown strokes stay distinct. That text is built on the
    // spot, hence a string and not a view is returned.
    return name.empty() ? formatString("FIT_SWIM_STROKE_%u", stroke) : std::string(name);
}
