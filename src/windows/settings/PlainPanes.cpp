/*
 * Builds the pages for languages, dictation and reading from controls bound to one PrefsForm. Many
 * controls come ready bound from the form; the others are bound here in two halves, a callback
 * that writes to the form and a follower that shows the setting again. A write runs the followers
 * before it returns, so a control must not answer its own follower with another write. The
 * callbacks hold the form by reference, and it has to outlive the controls.
 */
#include "windows/settings/PlainPanes.h"

#include <cmath>

#include <QSlider>

#include "dictation/live/LiveDictation.h"
#include "foundation/settings/Speeds.h"
#include "panel/controls/Form.h"
#include "panel/controls/SegmentedControl.h"
#include "recognition/WhisperModel.h"
#include "windows/languages/LanguageListEditor.h"
#include "windows/settings/HighlightPicker.h"

namespace {

// Picks one of four texts from two settings. With toggling on and no separate shortcut it reads
// "Press … to start dictating · double-tap to read". The numbered placeholders let a translation
// change the order of the two keys.
QString gestureHintText(const Prefs& prefs)
{
    const QString voiceKey = prefs.voiceKey.displayLabel();
    if (prefs.separateShortcuts) {
        const QString shortcut = prefs.readShortcut.displayLabel();
        return prefs.toggleDictation ? L("Press %1$@ to start dictating · %2$@ to read", voiceKey, shortcut)
                                     : L("Hold %1$@ to dictate · %2$@ to read", voiceKey, shortcut);
    }
    return prefs.toggleDictation ? L("Press %@ to start dictating · double-tap to read", voiceKey)
                                 : L("Hold %@ to dictate · double-tap to read", voiceKey);
}

QWidget* dictationInput(PrefsForm& form)
{
    auto* mode = new SegmentedControl({ L("Push"), L("Toggle") });
    // Index 0 is Push and 1 is Toggle; the follower below maps them back, so the order of the
    // titles matters to both.
    mode->onSelect = [&form](int index) { form.set(&Prefs::toggleDictation, index == 1); };
    Label* hint = Form::note({});
    // follow() runs this at once, so the hint has its text before the page is first shown.
    form.follow([=](const Prefs& prefs) {
        mode->select(prefs.toggleDictation ? 1 : 0);
        hint->setText(gestureHintText(prefs));
    });
    ShortcutRecorder* key = form.recorder(ShortcutRecorder::Mode::SingleKey, &Prefs::voiceKey);
    return Form::group(L("Input"), { Form::row(L("Voice key:"), key), Form::row(L("Mode:"), mode) }, hint);
}

QWidget* liveTypingRow(PrefsForm& form)
{
    const QString title = L("Type words as you speak");
    if (LiveDictation::isSupportedOS()) {
        return Form::row(form.toggle(title, &Prefs::liveTyping,
            L("Words appear at the cursor while you talk and are corrected when you let go. Without it, the text "
              "arrives in one go when you let go.")));
    }
    // This switch is not bound to the form: it stays off and leaves the stored liveTyping as it
    // was.
    auto* off = new SettingsSwitch(title);
    off->setEnabled(false);
    return Form::row(off, L("Requires macOS 26."));
}

// Why nothing appears while the user speaks; hidden once the small model is there.
Label* liveTypingNote(PrefsForm& form)
{
    Label* note = Form::note({});
    // The model's state is read anew each time the form runs its followers, so the percentage is
    // that of the latest run. The note needs both conditions, live typing switched on and the
    // small model absent.
    form.follow([note](const Prefs& prefs) {
        const DownloadState model = WhisperModel::state(WhisperModel::Size::Small);
        note->setText(model.isComing() ? L("Getting dictation ready… %d%%", model.percent())
                                       : model.problem.value_or(L("Not installed")));
        note->setVisible(prefs.liveTyping && !model.isThere());
    });
    return note;
}

QWidget* dictationText(PrefsForm& form)
{
    return Form::group(L("Text"),
        {
            Form::row(form.toggle(
                L("Remove fillers and false starts"), &Prefs::removeFillers, L("Remove “um”, “uh” and false starts"))),
            Form::row(form.toggle(L("Keep transcript on clipboard"), &Prefs::keepTranscriptOnClipboard,
                L("Keep transcript on clipboard after insertion"))),
            liveTypingRow(form),
        },
        liveTypingNote(form));
}

QWidget* dictationFeedback(PrefsForm& form)
{
    using enum HaloWorkingStyle;
    SettingsSwitch* glow =
        form.toggle(L("Show listening glow"), &Prefs::halo, L("Glow at the screen edge while listening"));
    PopUpButton* working =
        form.choice(&Prefs::workingIndicator, { { L("Spinner"), Spinner }, { L("Sweep"), Sweep }, { L("Off"), Off } });
    // The indicator belongs to the glow. Without the glow it can't be changed, but its stored
    // choice is kept.
    form.follow([working](const Prefs& prefs) { working->setEnabled(prefs.halo); });
    return Form::group(L("Feedback"), { Form::row(glow), Form::row(L("While processing:"), working) });
}

QWidget* speedChoice(PrefsForm& form)
{
    std::vector<std::pair<QString, double>> speeds;
    for (const double speed : kSpeeds)
        speeds.emplace_back(speedTitle(speed), speed);
    // choice() adds its follower first, and that one selects the first title when the speed is not
    // on offer. The follower added below then writes the real speed over it, so it has to be added
    // after choice().
    PopUpButton* button = form.choice(&Prefs::speed, speeds);
    // The speed of the settings may lie between those that are offered.
    form.follow([button](const Prefs& prefs) { button->setText(speedTitle(prefs.speed)); });
    return button;
}

QWidget* readingInput(PrefsForm& form, QWidget* shortcutNote)
{
    SettingsSwitch* separate = form.toggle(L("Use a separate shortcut"), &Prefs::separateShortcuts);
    QWidget* shortcut = Form::row(L("Shortcut:"),
        form.recorder(ShortcutRecorder::Mode::Combination, &Prefs::readShortcut), L("Include ⌘, ⌥, ⌃, or ⇧."));
    QWidget* group = Form::group(
        L("Input"), { Form::row(separate, L("When off, double-tap the voice key.")), shortcut }, shortcutNote);
    // Hiding the row does not clear the shortcut, which comes back when the switch is turned on
    // again.
    form.follow([shortcut](const Prefs& prefs) { shortcut->setVisible(prefs.separateShortcuts); });
    return group;
}

QWidget* opacitySlider(PrefsForm& form)
{
    constexpr int kLeast = 30, kMost = 100;
    const auto percent = [=](const Prefs& prefs) {
        // Whole percent within the slider's range: an opacity of 0.2 shows as 30. Rounding matters
        // because a product may land a hair below 57, which a plain cast would cut to 56.
        return int(std::lround(std::clamp<double>(prefs.panelOpacity * 100, kLeast, kMost)));
    };
    auto* slider = new QSlider(Qt::Horizontal);
    // The slider starts at 0, so setting the range alone moves it to 30. Range and first value are
    // set before valueChanged is connected, and building the pane therefore writes nothing.
    slider->setRange(kLeast, kMost);
    slider->setFixedWidth(160);
    form.follow([=](const Prefs& prefs) { slider->setValue(percent(prefs)); });
    // A follower that moves the slider also ends up here. Comparing with the form's own percentage
    // stops the loop and protects values outside the range: a stored 0.2 puts the slider at 30,
    // percent() gives 30 too, and 0.2 stays.
    QObject::connect(slider, &QSlider::valueChanged, slider, [=, &form](int value) {
        if (value != percent(form.prefs()))
            form.set(&Prefs::panelOpacity, value / 100.0);
    });
    return slider;
}

QWidget* highlightPicker(PrefsForm& form)
{
    auto* picker = new HighlightPicker;
    // set() on the picker does not call onChange, so the follower below needs no comparison.
    picker->onChange = [&form, picker] { form.set(&Prefs::highlightColor, picker->stored()); };
    form.follow([picker](const Prefs& prefs) { picker->set(prefs.highlightColor); });
    return picker;
}

}

QWidget* PlainPanes::languages(PrefsForm& form, LanguageListEditor& editor)
{
    // The list goes in through declare(), which works on the settings as a whole, hence edit() and
    // not set(). Both this callback and the follower keep references, so form and editor must stay
    // alive as long as either can be called.
    editor.onChange = [&form](const auto& languages) { form.edit([&](Prefs& prefs) { prefs.declare(languages); }); };
    form.follow([&editor](const Prefs& prefs) { editor.set(prefs.languages); });
    editor.note()->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    return Form::page(L("Languages"),
        {
            Form::group({}, { editor.listView() }),
            Form::line({ editor.buttons(), editor.note() }, 12),
            Form::note(L("For reading and dictation. Your first language is primary and sets the app language. Drag to "
                         "reorder.")),
        });
}

QWidget* PlainPanes::dictation(PrefsForm& form, QWidget* history)
{
    // The switch for dictation as a whole is handed to the page apart from its groups. Only a
    // short note follows the history.
    return Form::page(L("Dictation"),
        { dictationInput(form), dictationText(form), dictationFeedback(form), history,
            Form::note(L("Mix your languages. Esc cancels.")) },
        form.toggle(L("Enable dictation"), &Prefs::dictationEnabled, L("Enable dictation")));
}

QWidget* PlainPanes::reading(PrefsForm& form, QWidget* shortcutNote, QWidget* history)
{
    QWidget* look = Form::group({},
        {
            Form::row(form.toggle(L("Format Markdown"), &Prefs::renderMarkdown, L("Format markdown in the panel"))),
            Form::row(L("Opacity:"), opacitySlider(form)),
            Form::row(L("Highlight colour:"), highlightPicker(form), L("The word being read and its sentence.")),
        });
    // The history comes last, which suits a HistoryGroup: on opening it scrolls its page to the
    // very end.
    return Form::page(L("Read Aloud"),
        { Form::group({}, { Form::row(L("Speed:"), speedChoice(form)) }), readingInput(form, shortcutNote), look,
            history });
}
