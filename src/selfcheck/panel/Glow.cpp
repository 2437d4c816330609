/*
 * Checks the glow at the screen edge: its waveform, its working indicators, its sweep and the
 * place of its chip. The wave and sweep formulas are tested as plain functions over many inputs.
 * The state changes run on a Halo, which is driven through setAmplitude, setWorking, setSteady and
 * hide and then read back through frame(). Animations need the main loop, so the checks turn it
 * for a moment or until a condition holds.
 */
#include "panel/glow/HaloWindow.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/OpenSettings.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

constexpr QRectF kScreen { 0, 0, 1512, 982 };
// The y axis of these screen rectangles runs upwards: the visible part starts at 70 and ends at 70
// + 912 = 982, which leaves the lowest 70 to a task bar.
constexpr QRectF kAboveBar { 0, 70, 1512, 912 };

// A glow staged on the sample screen as soon as it is built. The motion setting and the style are
// set by hand before stage(), so the checks do not hang on what the machine is set to.
struct Halo : HaloWindow {
    explicit Halo(bool still = false, HaloWorkingStyle style = HaloWorkingStyle::Spinner)
    {
        standsStill = still;
        workingStyle = style;
        stage(kScreen, kScreen);
    }

    HaloWorkingStyle indicator() const { return frame().indicator; }
    // Gives the fade or animation a limited time to end, so a glow that never stops fails the
    // check instead of hanging the run.
    bool comesToRest() const
    {
        return platform::turnUntil([this] { return !isMoving(); }, 2);
    }
};

// Takes the highest of 97 evenly spaced samples across the width. The loop condition also guards
// the dereference: a frame without a wave gives 0.
double crest(const HaloFrame& frame)
{
    double highest = 0;
    for (int i = 0; frame.wave && i <= 96; i++)
        highest = std::max(highest, HaloFrame::waveHeight(i / 96.0, *frame.wave));
    return highest;
}

void waveOutline()
{
    bool fades = true;
    bool fits = true;
    // Levels run well past the 1 that listening() uses for loud speech, and phases from 0 to about
    // 6.2 cover nearly a full turn of 2π, so the limits are tried at many shapes.
    for (const double level : { 0.0, 0.25, 1.0, 7.0 }) {
        for (double phase = 0; phase < 6.3; phase += 0.2) {
            const HaloFrame::Wave wave { level, phase };
            fades = fades && HaloFrame::waveHeight(0, wave) < 0.001 && HaloFrame::waveHeight(1, wave) < 0.001;
            for (int i = 0; i <= 96; i++) {
                const double height = HaloFrame::waveHeight(i / 96.0, wave);
                // Even when scaled by kTallest the crest must stay more than 15 below the top of
                // the frame, or it would be cut off there.
                fits = fits && height >= 0 && height * HaloFrame::kTallest < HaloFrame::kHeight - 15;
            }
        }
    }
    check("waveform fades at both screen edges", fades);
    check("waveform leaves transparent headroom at every amplitude", fits);
    double moved = 0;
    // Both waves have the level 0.8 and differ only in phase, so whatever moves comes from the
    // phase.
    for (int i = 0; i <= 96; i++)
        moved = std::max(
            moved, std::abs(HaloFrame::waveHeight(i / 96.0, { 0.8, 0 }) - HaloFrame::waveHeight(i / 96.0, { 0.8, 1 })));
    check("the waveform contour moves over time", moved > 1, [&] { return QString::number(moved) + " points"; });
    check("the middle of a silent wave is 22.5 points high", std::abs(HaloFrame::waveHeight(0.5, {}) - 22.5) < 0.001);
}

void listening()
{
    Halo halo;
    halo.setAmplitude(0);
    // Kept as a copy from before the loop turns, to compare later frames with.
    const HaloFrame silent = halo.frame();
    platform::turnFor(0.05);
    check("silent recording still breathes", halo.isMoving() && halo.frame().wave != silent.wave);
    halo.setAmplitude(0.8F);
    check("speech raises the waveform crests", crest(silent) < crest(halo.frame()));
    halo.setWorking();
    check("processing stops the listening breath", !halo.frame().wave);
    // Listening starts again before the next way of ending it is tried; otherwise the wave would
    // already be gone and the check would prove nothing.
    halo.setAmplitude(0);
    halo.setSteady(0.6);
    check("reading stops the listening breath", !halo.frame().wave && halo.comesToRest());
    halo.setAmplitude(0);
    halo.hide();
    check("hiding stops the listening breath", halo.comesToRest());
    // After hide(), neither a new level nor setWorking may bring the glow back. In working() it is
    // staged anew before it is used again.
    halo.setAmplitude(1);
    halo.setWorking();
    check("a hidden glow stays hidden, and at rest", !halo.isShown() && !halo.isMoving());

    Halo still(true);
    still.setAmplitude(0);
    const HaloFrame before = still.frame();
    still.setAmplitude(1);
    // The level went from 0 to 1, yet the wave must equal the one taken before.
    check("Reduce Motion keeps recording geometry steady", still.comesToRest() && still.frame().wave == before.wave);
}

// Takes one indicator style through each way into and out of the working state. The steps share
// one halo, so each relies on the state left by the step before.
void working(HaloWorkingStyle style, const QString& name)
{
    constexpr auto kNothing = HaloWorkingStyle::Off;
    Halo halo(false, style);
    halo.setAmplitude(0.5F);
    check(name + ": nothing while listening", halo.indicator() == kNothing);
    halo.setWorking();
    check(name + ": shows in working, and only its own", halo.indicator() == style);
    platform::turnFor(0.1);
    const double reached = halo.frame().at;
    halo.setWorking();
    // A restart would throw the position back towards 0, below the value reached before the second
    // call.
    check(name + ": a repeated setWorking does not restart the animation", reached > 0 && halo.frame().at >= reached);
    halo.setAmplitude(0.5F);
    check(name + ": gone when listening resumes", halo.indicator() == kNothing);
    halo.setWorking();
    halo.hide();
    // The order of the operands matters: the indicator may still show during the fade-out, so it
    // is read only after the halo has come to rest.
    check(name + ": gone once the fade-out ends (text landed, cancel, watchdog)",
        halo.comesToRest() && halo.indicator() == kNothing);
    halo.stage(kScreen, kScreen);
    halo.setWorking();
    halo.setSteady(0.6);
    check(name + ": gone when reading takes the halo", halo.indicator() == kNothing);

    Halo still(true, style);
    still.setWorking();
    check(name + ": static under Reduce Motion, still visible", still.comesToRest() && still.indicator() == style);
    still.hide();
    check(name + ": Reduce Motion indicator also leaves on hide", still.comesToRest() && still.indicator() == kNothing);
}

// Positions run from 0 at one edge to 1 at the other and back, so after an even number of
// crossings the sweep is at 0 and after an odd number at 1.
void sweeping()
{
    const auto isNear = [](double value, double expected) { return std::abs(value - expected) < 0.001; };
    bool isSteady = true;
    for (const double width : { 1280.0, 1512.0, 3024.0 }) {
        // The time for one crossing grows with the width, which is what a constant speed means:
        // 1512 pt in 1.2 s is 1260 pt a second, so 3024 pt takes 2.4 s.
        const double across = width / HaloWindow::kSweepSpeed;
        const auto at = [&](double crossings) { return HaloWindow::sweepAt(crossings * across, width); };
        isSteady = isSteady && isNear(at(0), 0) && isNear(at(1), 1);
        check(QString("the sweep goes back and forth for ever (%1 pt)").arg(width),
            isNear(at(2), 0) && isNear(at(3), 1) && isNear(at(1000), 0));
    }
    check("the sweep runs at one speed on every screen width", isSteady);
    check("a pass takes 1.2 s on a 1512 pt screen", isNear(HaloWindow::sweepDuration(1512), 1.2));

    Halo halo(false, HaloWorkingStyle::Sweep);
    halo.setWorking();
    // Two waits in this order show both directions: the position has to come near the far edge and
    // then return. Waiting only for a low value would succeed at the start.
    check("the sweep is what the glow shows",
        platform::turnUntil([&] { return halo.frame().at > 0.9; }, 10)
            && platform::turnUntil([&] { return halo.frame().at < 0.1; }, 10));
}

void chipPlace()
{
    const auto bottom = [](const QRectF& visible) { return HaloWindow::chipBottom(kScreen, visible); };
    check("no task bar: the chip stays at its place", bottom(kScreen) == HaloFrame::kChipBottom);
    check("a bottom task bar: the chip rides above it", bottom(kAboveBar) >= 70);
    check("a side task bar: the chip stays at its place", bottom({ 80, 0, 1432, 982 }) == HaloFrame::kChipBottom);

    Halo halo;
    halo.stage(kScreen, kAboveBar);
    halo.setWorking();
    // This rectangle counts from the top of the frame down, unlike the screen rectangles, so a
    // bottom edge at kHeight - 70 or less leaves 70 free beneath the chip.
    check("the laid-out chip sits above the task bar",
        halo.frame().indicatorRect(kScreen.width()).bottom() <= HaloFrame::kHeight - 70);
}

}

void Suites::haloWorking()
{
    waveOutline();
    listening();
    working(HaloWorkingStyle::Spinner, "spinner");
    working(HaloWorkingStyle::Sweep, "sweep");
    sweeping();
    chipPlace();

    // With no indicator to show, the halo serves listening only, and setWorking has to take it
    // down.
    Halo halo(false, HaloWorkingStyle::Off);
    halo.setAmplitude(0.5F);
    check("Off: the halo is up while listening", halo.isShown());
    halo.setWorking();
    check("Off: setWorking takes the halo down", !halo.isShown() && halo.indicator() == HaloWorkingStyle::Off);
    SettingsChecks::dictationPane();
}
