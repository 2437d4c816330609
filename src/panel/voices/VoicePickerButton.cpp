/*
 * Shows the name of the chosen voice on a button and opens a list to choose another. A click
 * builds a `VoicePickerController` inside a `Popover`, and its `onPick` leads back to the button,
 * which may update its own text and then tells the owner. `select` only changes what is shown and
 * does not call `onPick`. `snapshot` draws the same list into a picture without a button or a
 * popover.
 */
#include "panel/voices/VoicePickerButton.h"

#include <QHash>

#include "engine/VoiceCatalog.h"
#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "foundation/voices/SystemVoices.h"
#include "panel/controls/PopUpAccess.h"
#include "panel/controls/Popover.h"
#include "panel/look/Fonts.h"
#include "panel/voices/VoicePickerController.h"
#include "panel/window/WindowPicture.h"

namespace {

constexpr int kSnapshotHeight = 820;

const QHash<QString, QString>& supertonicNames()
{
    static const QHash<QString, QString> names {
        { "F1", "Aria" },
        { "F2", "Luna" },
        { "F3", "Mira" },
        { "F4", "Iris" },
        { "F5", "Wren" },
        { "M1", "Kai" },
        { "M2", "Milo" },
        { "M3", "Theo" },
        { "M4", "Rune" },
        { "M5", "Bram" },
    };
    return names;
}

QString capitalized(const QString& word)
{
    return word.left(1).toUpper() + word.mid(1).toLower();
}

std::set<QString> asSet(const VoicePickerButton::Codes& codes)
{
    return { codes.begin(), codes.end() };
}

}

VoicePickerButton::VoicePickerButton(QWidget* parent)
    : BarButton({}, parent)
{
    setFont(Fonts::system(11));
    setSymbol({ "chevron.up.chevron.down", 8, TextFont::Weight::Semibold }, SymbolPlace::Trailing);
    setYields(true);
    PopUpAccess::offer(*this);
    connect(this, &QPushButton::clicked, this, &VoicePickerButton::toggleList);
}

void VoicePickerButton::select(const QString& voice)
{
    m_selectedID = voice;
    const QString name = displayName(voice);
    setText(name.isEmpty() ? L("Voice") : name);
    // A tip that was set before is kept.
    if (toolTip().isEmpty())
        setToolTip(L("Choose a voice"));
}

// The catalogue goes first, then the installed voices; only an ID unknown to both is taken apart.
// "xy_nova" then gives "Nova", "st_x_F1" gives "Aria", and an Apple ID its last part after a dot.
// An ID that fits no pattern is shown as it is, as is "st_x_Q9", whose last part is not in the
// table.
QString VoicePickerButton::displayName(const QString& voice)
{
    if (const auto known = VoiceCatalog::shared().lookup(voice))
        return known->second.name;
    if (const auto installed = ProviderRegistry::installedAppleVoice(voice))
        return installed->name;
    if (voice.startsWith("com.apple."))
        return voice.section('.', -1);
    const QStringList parts = voice.split('_', Qt::SkipEmptyParts);
    if (parts.size() == 2 && parts[0].size() == 2)
        return capitalized(parts[1]);
    if (parts.size() == 3 && parts[0] == QLatin1String("st"))
        return supertonicNames().value(parts[2], voice);
    return voice;
}

void VoicePickerButton::toggleList()
{
    if (m_list) {
        m_list->close();
        return;
    }
    // Without `currentVoices`, the one selected voice is the current set.
    const std::set<QString> current = currentVoices ? asSet(currentVoices()) : std::set<QString> { m_selectedID };
    auto* controller = new VoicePickerController(m_selectedID, current, declared(), fixedLanguage);
    controller->onPick = [this](const QString& voice) {
        if (fixedLanguage || !currentVoices)
            select(voice);     // with several languages, the owner decides whose name is shown
        tell(onPick, voice);
    };
    auto* list = new Popover(controller, this);
    list->showBeside(*this);
    m_list = list;
}

bool VoicePickerButton::snapshot(
    const QString& path, const Codes& declared, const Codes& current, const QString& scrolledTo)
{
    // The voice to scroll to takes the place of the selected one, and no language is fixed.
    VoicePickerController list(scrolledTo, asSet(current), declared, std::nullopt);
    list.resize(list.sizeHint().width(), kSnapshotHeight);
    return WindowPicture::write(WindowPicture::image(list), path);
}
