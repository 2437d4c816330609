#pragma once

#include <QLineEdit>

// A field that filters something as the user types.
class SearchField : public QLineEdit {
public:
    explicit SearchField(const QString& placeholder, QWidget* parent = nullptr);

protected:
    void paintEvent(QPaintEvent* event) override;
};
