#pragma once

#include <functional>
#include <vector>

#include <QWidget>

#include "foundation/settings/ReadingHighlight.h"

class QAbstractButton;

// Chooses the colour of the word being read: one of the presets, or any other from a dialog.
class HighlightPicker : public QWidget {
public:
    explicit HighlightPicker(QWidget* parent = nullptr);

    std::function<void()> onChange;     // by the user only

    // The colour as the settings hold it: a preset's id, or "#" and six hex digits.
    const QString& stored() const { return m_value.id; }
    void set(const QString& stored);

    // As if the user had mixed it in the dialog.
    void pickCustom(const QColor& color);

    static QString name(const QString& stored);

private:
    void openDialog();

    ReadingHighlight m_value = ReadingHighlight::defaultHighlight();
    std::vector<QAbstractButton*> m_swatches;     // in the order of the presets
    QAbstractButton* m_well;
};
