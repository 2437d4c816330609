/*
 * Closes the welcome with the two shortcuts on cards and a hint at the menu bar icon. The
 * constructor lays out the fixed texts; apply() fills in the keys, the problem note and whether
 * the hint is shown. The sentence with the icon is laid out by a QTextDocument, which lets the
 * icon flow with the words wherever a translation puts it.
 */
#include "windows/welcome/DonePage.h"

#include <cmath>

#include <QAbstractTextDocumentLayout>
#include <QPainter>
#include <QTextCursor>
#include <QTextDocument>

#include "panel/controls/Label.h"
#include "panel/look/Appearances.h"
#include "panel/look/Fonts.h"
#include "panel/look/MenuBarIcon.h"
#include "windows/welcome/ReadPage.h"
#include "windows/welcome/WelcomeViews.h"

namespace {

// A sentence with the status icon in the place of its "%@", as wide as the page.
class IconSentence : public QWidget {
public:
    // Measures the sentence once, at the page's width, and fixes the height to the result. This
    // works before an image exists, because the format already states the icon's size.
    explicit IconSentence(const QString& format)
    {
        QTextImageFormat icon;
        icon.setName(kIconName);
        icon.setWidth(kIconSide);
        icon.setHeight(kIconSide);
        icon.setVerticalAlignment(QTextCharFormat::AlignMiddle);
        QTextCursor cursor(&m_text);
        cursor.insertText(format.section("%@", 0, 0));
        cursor.insertImage(icon);
        // Takes all that follows the first placeholder. The empty format keeps this text from
        // inheriting that of the image before it.
        cursor.insertText(format.section("%@", 1), {});
        m_text.setDefaultFont(Fonts::system(12));
        m_text.setDocumentMargin(0);
        m_text.setTextWidth(WelcomePage::kWidth);
        setFixedHeight(int(std::ceil(m_text.size().height())));
        // A screen reader gets the program's name where the icon stands.
        setAccessibleName(QString(format).replace("%@", "Quorvane"));
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        const QColor ink = resolved(SystemColor::kSecondaryLabel, this);
        // The icon is drawn anew at each paint, in the same ink as the text, so both follow a
        // change between light and dark. It has to be registered under its name before the
        // document is drawn.
        m_text.addResource(QTextDocument::ImageResource, QUrl(kIconName), MenuBarIcon(kIconSide).image(4, ink));
        QAbstractTextDocumentLayout::PaintContext context;
        context.palette.setColor(QPalette::Text, ink);
        QPainter painter(this);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        m_text.documentLayout()->draw(&painter, context);
    }

private:
    static constexpr const char* kIconName = "icon";
    static constexpr int kIconSide = 13;
    QTextDocument m_text;
};

// The card takes the keycap into its layout, while the page keeps its own pointer to set the key
// later. The stretch at the end holds the contents at the top when the neighbouring card is
// taller.
QWidget* shortcutCard(Keycap* key, const QString& verb, const QString& detail)
{
    PaperView* card = WelcomeViews::card(SystemColor::kQuaternaryFill, 10);
    QBoxLayout* column = WelcomeViews::column(10, card);
    column->setContentsMargins(16, 16, 16, 16);
    column->addWidget(new WrappingLabel(verb, { .weight = TextFont::Weight::Semibold }));
    column->addWidget(key);
    column->addWidget(new WrappingLabel(detail, { .size = 12 }, SystemColor::kSecondaryLabel));
    column->addStretch();
    return card;
}

}

DonePage::DonePage()
    : m_voiceKey(new Keycap)
    , m_readShortcut(new Keycap)
    , m_tray(new QWidget)
    , m_problem(new ProblemNote)
{
    addHeading(L("That's the whole app."), L("Two shortcuts, in any app. That is all there is to learn."), 20);

    QBoxLayout* cards = WelcomeViews::row(12);
    cards->addWidget(shortcutCard(m_voiceKey, L("Hold to talk"), L("Let go, and it types where the cursor is.")), 1);
    cards->addWidget(shortcutCard(m_readShortcut, L("Hear it read"), L("Reads the selected or copied text aloud.")), 1);
    add(cards, 18);
    add(m_problem);

    QBoxLayout* tray = WelcomeViews::column(3, m_tray);
    tray->addWidget(new Label(L("Always in your menu bar"), { .weight = TextFont::Weight::Semibold }));
    tray->addWidget(new IconSentence(
        L("Look for %@ at the top right of the screen. Shortcuts and the Dock icon can be changed in Settings.")));
    add(m_tray);
    m_column->addStretch(1);
}

void DonePage::apply(const WelcomeState& state)
{
    m_voiceKey->setText(state.voiceKey.displayLabel());
    m_readShortcut->setText(state.readShortcut.displayLabel());
    // Uses the reading page's wording, so both pages explain a blocked shortcut alike; without an
    // obstacle the note is given an empty value.
    m_problem->setText(ReadPage::obstacle(state));
    m_tray->setVisible(state.hasTray);
}
