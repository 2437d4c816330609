#pragma once

#include <array>

#include <QWidget>

class BarButton;

// The star beside the primary language.
class PrimaryMark : public QWidget {
public:
    static constexpr int kWidth = 16;
    static constexpr std::array kSymbols { "star.fill", "star" };

    explicit PrimaryMark(int lineHeight, QWidget* parent = nullptr);

protected:
    void paintEvent(QPaintEvent*) override;
};

// The buttons of a language's row: one plays a sample, the other, if it is there, gets better voices.
class PreviewCell : public QWidget {
public:
    PreviewCell(const QString& symbol, bool offersImprovement, QWidget* parent = nullptr);

    void setSymbol(const QString& symbol);

    BarButton* const play;
    BarButton* const improve;     // or null
};

namespace LanguageCells {

QWidget* settingsName(const QString& name, bool primary);
QWidget* onboardingName(const QString& name, bool primary);

}
