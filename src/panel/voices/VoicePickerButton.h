#pragma once

#include <functional>
#include <optional>
#include <vector>

#include <QPointer>
#include <QString>

#include "panel/controls/BarButton.h"

// Shows the chosen voice; a click opens the list of all voices, with search, filters and samples.
class VoicePickerButton : public BarButton {
public:
    using Codes = std::vector<QString>;

    explicit VoicePickerButton(QWidget* parent = nullptr);

    std::function<void(const QString& voice)> onPick;

    // The user's reading languages, asked each time the list opens.
    std::function<Codes()> declared = [] { return Codes(); };

    // The list of one language only, without the choice of languages.
    std::optional<QString> fixedLanguage;

    // The voices in use, one for each declared language; unset: the one that the button shows.
    std::function<Codes()> currentVoices;

    void select(const QString& voice);

    static QString displayName(const QString& voice);

    // Draws the open list into a PNG file.
    static bool snapshot(const QString& path, const Codes& declared, const Codes& current, const QString& scrolledTo);

private:
    void toggleList();

    QString m_selectedID;
    QPointer<QWidget> m_list;
};
