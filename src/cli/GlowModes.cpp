/*
 * Draws the glow into picture files or shows it live. For the pictures, frames are put together by
 * hand and painted straight into images, without a window. For the demonstration, a window is
 * shown and its amplitude is set again and again, from the microphone or from a computed curve,
 * while the main loop turns. The source of the levels lives only inside its helper, so it is gone
 * before the window is hidden.
 */
#include <cmath>
#include <numbers>

#include <QDir>
#include <QPainter>

#include "cli/Modes.h"
#include "cli/Print.h"
#include "cli/pictures/Pictures.h"
#include "dictation/take/AudioRecorder.h"
#include "foundation/Log.h"
#include "panel/glow/HaloWindow.h"
#include "panel/window/WindowPicture.h"
#include "recognition/WhisperEngine.h"

using std::numbers::pi;

namespace {

QImage picture(const HaloFrame& frame, double ground)
{
    constexpr int kWidth = 600;
    // The image has kScale times as many pixels each way, and the pixel ratio set below lets the
    // painter go on counting in unscaled units. That is why paint is given the plain width of 600.
    QImage image(QSize(kWidth, int(HaloFrame::kHeight)) * WindowPicture::kScale, QImage::Format_ARGB32_Premultiplied);
    image.setDevicePixelRatio(WindowPicture::kScale);
    image.fill(Color::white(ground).resolved(Appearance::Light));
    QPainter painter(&image);
    frame.paint(painter, kWidth);
    return image;
}

void followMicrophone(HaloWindow& halo, double seconds)
{
    AudioRecorder recorder;
    // Set before the recorder starts, so that the first levels reach the glow too.
    recorder.onLevel = [&halo](float level) { halo.setAmplitude(level); };
    // A refusal does not end the mode: it still waits out the time and prints what was captured.
    if (const std::optional<QString> refusal = recorder.start())
        Log::write("recorder: " + *refusal);     // the glow stays at rest
    platform::turnFor(seconds);
    const double captured = WhisperEngine::seconds(recorder.stop().size());
    print(QString::asprintf("captured %.1fs, peak %.2f", captured, double(recorder.peakLevel())));
}

void followMadeUpVoice(HaloWindow& halo, double seconds)
{
    constexpr double kTick = 1.0 / 30;
    double time = 0;
    // The timer changes `time` by reference, so `time` must be declared first and outlive it.
    const platform::RepeatingTimer voice(kTick, [&] {
        time += kTick;
        // Two sine waves, each moved into the range 0 to 1: one swings in about 3.7 seconds, the
        // other in about 0.57. Weighted they can add up to 1.05, hence the limit at 1.
        const double slow = (std::sin(1.7 * time) + 1) / 2;
        const double fast = (std::sin(11 * time) + 1) / 2;
        halo.setAmplitude(float(std::min(1.0, 0.75 * slow + 0.3 * fast)));
    });
    platform::turnFor(seconds);
}

}

// The glow in each of its states, on light and on dark ground.
int Modes::haloPng(const Arguments& arguments)
{
    const auto listening = [](double level) {
        return HaloFrame {
            .tint = HaloWindow::kRecordRed, .opacity = HaloWindow::opacity(level), .wave = { { level, pi } }
        };
    };
    // The moment is given as a fixed number rather than read from a clock, so each run draws the
    // same phase of the indicator.
    const auto working = [](HaloWorkingStyle indicator, double at) {
        return HaloFrame { .tint = HaloWindow::kRecordRed,
            .opacity = HaloWindow::kWorkingOpacity,
            .wave = {},
            .indicator = indicator,
            .at = at };
    };
    const std::pair<const char*, HaloFrame> frames[] = {
        { "listening-quiet", listening(0) },
        { "listening-speaking", listening(0.8) },
        { "working", working(HaloWorkingStyle::Off, 0) },
        { "working-sweep", working(HaloWorkingStyle::Sweep, 0.35) },
        { "working-spinner", working(HaloWorkingStyle::Spinner, 0.1) },
    };
    constexpr std::pair<const char*, double> kGrounds[] = { { "light", 0.93 }, { "dark", 0.16 } };

    const QString folder = *arguments.value("--halo-png");
    Pictures::Output output(folder);
    // Five frames on two grounds make ten files, such as "halo-working-sweep-dark.png".
    for (const auto& [name, frame] : frames)
        for (const auto& [look, ground] : kGrounds)
            output.write(picture(frame, ground), QDir(folder).filePath(QString("halo-%1-%2.png").arg(name, look)));
    return output.close();
}

// Shows the glow for some seconds, as if somebody spoke; with "mic", as somebody does.
int Modes::haloDemo(const Arguments& arguments)
{
    // Anything but a number after the flag gives six seconds, so "--halo-demo mic" works as well
    // as "--halo-demo 10 mic".
    const double seconds = arguments.number("--halo-demo").value_or(6);
    HaloWindow halo;
    halo.show();
    if (arguments.has("mic"))
        followMicrophone(halo, seconds);
    else
        followMadeUpVoice(halo, seconds);
    halo.hide();
    // The window is destroyed on return, so the main loop turns a little longer for what hiding
    // still has to do on the screen.
    platform::turnFor(0.4);
    return 0;
}
