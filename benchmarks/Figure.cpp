// Runs the figures whose names contain one of the arguments, or all of them.
#include "Figure.h"

#include <QCoreApplication>
#include <QElapsedTimer>

#include <algorithm>
#include <cstdio>
#include <map>

namespace {

constexpr int RoundCount = 9;
// callsPerRound repeats the work until one round lasts at least this long, so that the timer's own
// cost and resolution hardly count.
constexpr double RoundSeconds = 0.02;

bool isAnyGoalMissed = false;

// A local static, since FIGURE registers during static initialisation, when a global map in this
// file might not exist yet. The map sorts by name, which is also the order of the runs.
std::map<QString, void (*)()>& figures()
{
    static std::map<QString, void (*)()> byName;
    return byName;
}

double secondsPerCall(const std::function<void()>& work, qint64 callCount)
{
    const auto round = [&] {
        for (qint64 i = 0; i < callCount; ++i)
            work();
    };
    return secondsOf(round) / double(callCount);
}

// Doubles the count until a round is long enough: work of 3 ms is tried 1, 2, 4 and 8 times, and 8
// calls take 24 ms. Work longer than a round gets a single call.
qint64 callsPerRound(const std::function<void()>& work)
{
    qint64 callCount = 1;
    while (secondsPerCall(work, callCount) * double(callCount) < RoundSeconds)
        callCount *= 2;
    return callCount;
}

} // namespace

// Gives false for a name that is already taken; the first measurement then stays.
bool registerFigure(const char* name, void (*measure)())
{
    return figures().emplace(name, measure).second;
}

double secondsOf(const std::function<void()>& work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e9;
}

// Disturbances only lengthen a round, so the minimum comes closest to the true cost. Taking turns
// lets a slow phase of the machine hit both sides.
Times timeBoth(const std::function<void()>& work, const std::function<void()>& baseline)
{
    const qint64 workCalls = callsPerRound(work);
    const qint64 baselineCalls = callsPerRound(baseline);
    Times best{qInf(), qInf()};
    for (int round = 0; round < RoundCount; ++round) {
        best.seconds = std::min(best.seconds, secondsPerCall(work, workCalls));
        best.baselineSeconds = std::min(best.baselineSeconds, secondsPerCall(baseline, baselineCalls));
    }
    return best;
}

void report(const QString& title, double value, double baseline, const char* unit, std::optional<Goal> goal)
{
    const double ratio = value / baseline;
    std::printf("  %-64s %10.2f %-5s baseline %10.2f  ratio %6.2f", qPrintable(title), value, unit, baseline,
                ratio);
    if (goal) {
        // A ratio that equals the goal meets it.
        const bool isMet = goal->isUpperBound ? ratio <= goal->ratio : ratio >= goal->ratio;
        isAnyGoalMissed |= !isMet;
        std::printf("  (at %s %g: %s)", goal->isUpperBound ? "most" : "least", goal->ratio,
                    isMet ? "met" : "MISSED");
    }
    std::printf("\n");
    std::fflush(stdout);
}

void report(const QString& title, const Times& times, std::optional<Goal> goal)
{
    // The figure alone picks the unit, and the baseline follows: 3e-6 s beside 2e-5 s prints as
    // 3000 and 20000 ns.
    const auto [scale, unit] = times.seconds < 1e-5   ? std::pair(1e9, "ns")
                               : times.seconds < 1e-2 ? std::pair(1e6, "us")
                                                      : std::pair(1e3, "ms");
    report(title, times.seconds * scale, times.baselineSeconds * scale, unit, goal);
}

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const QStringList wanted = QCoreApplication::arguments().mid(1);
    for (const auto& figure : figures()) {
        const auto isInName = [&](const QString& part) { return figure.first.contains(part); };
        if (wanted.isEmpty() || std::any_of(wanted.begin(), wanted.end(), isInName)) {
            std::printf("%s\n", qPrintable(figure.first));
            figure.second();
        }
    }
    return isAnyGoalMissed ? 1 : 0;
}
