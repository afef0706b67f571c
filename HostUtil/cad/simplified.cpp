#include "HostUtil/cad/simplified.h"

#include "HostUtil/cad/outlines.h"

namespace cad
{
namespace
{

constexpr int highestDegree = 11;
constexpr int piecesBetweenKnots = circleDivisions / 4;

std::vector<double> numbersOf(const DxfRecords &record, int code)
{
    std::vector<double> numbers;
    for (const DxfGroup &group : record.groups()) {
        if (group.code == code)
            numbers.push_back(group.number());
    }
    return numbers;
}

std::vector<CVector> pointsOf(const DxfRecords &record, int xCode)
{
    std::vector<CVector> points;
    for (const DxfGroup &group : record.groups()) {
        if (group.code == xCode)
            points.emplace_back(group.number(), 0, 0);
        else if (!points.empty() && (group.code == xCode + 10 || group.code == xCode + 20))
            points.back()[(group.code - xCode) / 10] = group.number();
    }
    return points;
}

/// De Boor's algorithm, for a parameter between the knot `span` and the next one.
CVector splinePoint(std::span<const glm::dvec4> controls, std::span<const double> knots, int degree, size_t span,
                    double t)
{
    std::array<glm::dvec4, highestDegree + 1> points;
    const size_t first = span - degree;
    std::copy_n(controls.begin() + first, degree + 1, points.begin());
    for (int round = 1; round <= degree; ++round) {
        for (int i = degree; i >= round; --i) {
            const double from = knots[first + i], to = knots[span + 1 + i - round];
            points[i] = glm::mix(points[i - 1], points[i], (t - from) / (to - from));
        }
    }
    return CVector(points[degree]) / points[degree].w;
}

} // namespace

std::vector<CVector> ellipsePoints(const DxfRecords &record)
{
    const CVector centre = record.point(10), major = record.point(11);
    const CVector normal(record[210].number(), record[220].number(), record.number(230, 1));
    if (major == CVector(0) || nearlyEqual(normal, CVector(0)))
        return {};
    const CVector minor = glm::cross(glm::normalize(normal), major) * record[40].number();
    const double turn = 2 * CMath::PI, start = record[41].number();
    double span = std::fmod(record.number(42, turn) - start, turn);
    if (!(span > CMath::EPSILON))
        span = span < -CMath::EPSILON ? span + turn : turn;
    const int pieces = int(std::ceil(span / turn * circleDivisions));
    std::vector<CVector> points;
    for (int i = 0; i <= pieces; ++i)
        points.push_back(centre + major * std::cos(start + span * i / pieces) +
                         minor * std::sin(start + span * i / pieces));
    return points;
}

std::vector<CVector> splinePoints(const DxfRecords &record)
{
    const std::vector<CVector> places = pointsOf(record, 10);
    const std::vector<double> knots = numbersOf(record, 40), weights = numbersOf(record, 41);
    const int degree = record[71].integer();
    if (degree < 1 || degree > highestDegree || knots.size() != places.size() + degree + 1 ||
        !std::ranges::is_sorted(knots))
        return pointsOf(record, 11); // those that the curve goes through

    std::vector<glm::dvec4> controls;
    for (size_t i = 0; i < places.size(); ++i)
        controls.push_back(glm::dvec4(places[i], 1) * (i < weights.size() && weights[i] > 0 ? weights[i] : 1));
    const int pieces = degree == 1 ? 1 : piecesBetweenKnots;
    std::vector<CVector> points;
    for (size_t span = degree; span < controls.size(); ++span) {
        for (int i = points.empty() ? 0 : 1; i <= pieces && knots[span] < knots[span + 1]; ++i) {
            const double t = std::lerp(knots[span], knots[span + 1], double(i) / pieces);
            points.push_back(splinePoint(controls, knots, degree, span, t));
        }
    }
    return points;
}

QStringList plainLines(QStringView paragraphs)
{
    QStringList lines(1);
    for (qsizetype at = 0; at < paragraphs.size(); ++at) {
        const QChar character = paragraphs[at];
        if (character != u'\\' || at + 1 == paragraphs.size()) {
            if (character != u'{' && character != u'}')
                lines.last() += character;
            continue;
        }
        const QChar code = paragraphs[++at];
        if (code == u'P') {
            lines.emplaceBack();
        } else if (QStringView(u"ACcFfHpQSTW").contains(code)) {
            // These have a value up to a semicolon; that of S is a fraction to be shown.
            const qsizetype end = std::find(paragraphs.begin() + at, paragraphs.end(), u';') - paragraphs.begin();
            if (code == u'S')
                lines.last() +=
                    paragraphs.sliced(at + 1, end - at - 1).toString().replace(u'#', u'/').replace(u'^', u'/');
            at = end;
        } else if (!QStringView(u"KkLlOo").contains(code)) {
            lines.last() += code == u'~' ? QChar(u' ') : code;
        }
    }
    return lines;
}

} // namespace cad
