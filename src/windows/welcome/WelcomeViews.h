#pragma once

#include <optional>
#include <vector>

#include <QBoxLayout>

#include "panel/look/Paper.h"

class Label;

// The small views that the pages of the Welcome window share.
namespace WelcomeViews {

// Layouts without margins.
QBoxLayout* row(int spacing, QWidget* owner = nullptr);
QBoxLayout* column(int spacing, QWidget* owner = nullptr);

PaperView* card(const Color& fill, double radius, const std::optional<Color>& edge = {});

// A sentence with the view in the place of its first "%@", else after it.
std::vector<QWidget*> stepViews(const QString& format, QWidget* around);

int percent(double fraction);

}

// Shows a key or a shortcut.
class Keycap : public QWidget {
public:
    explicit Keycap(const QString& text = {}, QWidget* parent = nullptr);

    void setText(const QString& text);

protected:
    void paintEvent(QPaintEvent*) override;

private:
    Label* m_label;
};

// Says what stands in the user's way; hidden while nothing does.
class ProblemNote : public PaperView {
public:
    explicit ProblemNote(QWidget* parent = nullptr);

    void setText(const std::optional<QString>& text);

    // "problem=" and the text, while there is one.
    QStringList driverState() const;

private:
    Label* m_label;
};
