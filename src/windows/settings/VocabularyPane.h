#pragma once

#include <vector>

#include "panel/controls/ListTable.h"
#include "windows/settings/PrefsForm.h"

// The user's own words, and how they are said. What is typed is stored when its editing ends; a row without a word never.
class VocabularyPane {
public:
    explicit VocabularyPane(PrefsForm& form);

    QWidget* view() const { return m_view; }

    // Stores what is being typed and takes the rows without a word away.
    void endEditing();

private:
    QWidget* cell(int row, int column);
    void show(const std::vector<VocabEntry>& entries);
    void reload();
    void commit();
    void leaveField();
    void add();
    void removeSelected();

    PrefsForm& m_form;
    std::vector<VocabEntry> m_rows;     // as typed so far
    std::vector<VocabEntry> m_stored;     // as the settings hold them
    ListTable* m_table;
    QPushButton* m_remove;
    QWidget* m_view;
};
