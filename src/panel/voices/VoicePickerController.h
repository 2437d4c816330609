/*
 * Declares the view that joins the filter controls, the voice table and the sample player.
 * m_choice holds the filters and marks, and m_rows its latest result, to which the table's row
 * numbers refer.
 */
#pragma once

#include <functional>
#include <optional>

#include "panel/look/Paper.h"
#include "panel/voices/VoicePickerRows.h"
#include "panel/voices/VoicePreview.h"

class Label;
class PopUpButton;
class SearchField;
class SegmentedControl;
class VoiceTable;

// The open voice list: search, filters, and all voices with a sample of each.
class VoicePickerController : public PaperView {
public:
    VoicePickerController(const QString& selected, const std::set<QString>& current,
        const std::vector<QString>& declared, const std::optional<QString>& fixedLanguage, QWidget* parent = nullptr);

    std::function<void(const QString& voice)> onPick;

    QSize sizeHint() const override { return { 320, 420 }; }

protected:
    void showEvent(QShowEvent*) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void build(bool choosesLanguage);
    void fillLanguageMenu();
    void chooseLanguages(const QString& value);
    void rebuild();
    void rowClicked(int row);
    void playTapped(int row);
    const PickerRow* voiceRow(int row) const;

    VoicePickerRows m_choice;
    // The voice that was chosen when the list was made; a pick does not change it, and showEvent()
    // scrolls to it.
    QString m_selected;
    // The table keeps the address of this vector, so setRows() must follow each change.
    std::vector<PickerRow> m_rows;
    SearchField* m_search;
    SegmentedControl* m_gender;
    PopUpButton* m_languageMenu;
    VoiceTable* m_table;
    Label* m_note;
    VoicePreview m_preview;
};
