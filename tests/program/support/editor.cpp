// Another program for checks to select from and type into: build/editor TEXT [selected] [primary] [copied] [password] [slow]
// Escape empties it. Its title tells what it holds, and so does a line of JSON on standard output after each change.

#include <cstdio>
#include <deque>
#include <memory>

#include <QApplication>
#include <QClipboard>
#include <QJsonArray>
#include <QJsonDocument>
#include <QLineEdit>
#include <QMainWindow>
#include <QMenuBar>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QShortcut>
#include <QTimer>

namespace {

void fillClipboard()
{
    auto* const content = new QMimeData;
    content->setText("the user's own");
    content->setHtml("<b>the user's own</b>");
    content->setData("application/x-large", QByteArray(500'000, 'x'));
    QApplication::clipboard()->setMimeData(content);
}

// Takes 20 ms for each key and does everything else meanwhile, like a large document.
class Delay : public QObject {
public:
    explicit Delay(QWidget* editor)
    {
        m_timer.callOnTimeout(editor, [this, editor] {
            m_isHandingOn = true;
            QApplication::sendEvent(editor, m_keys.front().get());
            m_isHandingOn = false;
            m_keys.pop_front();
            if (m_keys.empty())
                m_timer.stop();
        });
    }

    bool eventFilter(QObject*, QEvent* event) override
    {
        const bool isKey = event->type() == QEvent::KeyPress && !m_isHandingOn;
        if (isKey) {
            m_keys.emplace_back(event->clone());
            if (!m_timer.isActive())
                m_timer.start(20);
        }
        return isKey;
    }

private:
    std::deque<std::unique_ptr<QEvent>> m_keys;
    QTimer m_timer;
    bool m_isHandingOn = false;
};

}

int main(int count, char** values)
{
    const QApplication application(count, values);
    const QStringList wishes = application.arguments().mid(2);

    QMainWindow window;
    window.menuBar()->addMenu("&File")->addAction("&Close");     // a lone Alt key goes there
    auto* const editor = new QPlainTextEdit;
    window.setCentralWidget(editor);
    const auto tell = [&] {
        window.setWindowTitle(editor->toPlainText());
        std::puts(QJsonDocument(QJsonArray { editor->toPlainText() }).toJson(QJsonDocument::Compact));
        std::fflush(stdout);
    };
    editor->setPlainText(application.arguments().value(1));
    editor->moveCursor(QTextCursor::End);
    QObject::connect(editor, &QPlainTextEdit::textChanged, tell);
    tell();
    QObject::connect(new QShortcut(Qt::Key_Escape, &window), &QShortcut::activated, editor, &QPlainTextEdit::clear);

    if (wishes.contains("selected"))
        editor->selectAll();
    if (wishes.contains("primary"))
        QApplication::clipboard()->setText(editor->toPlainText(), QClipboard::Selection);
    if (wishes.contains("copied"))
        fillClipboard();
    Delay delay(editor);
    if (wishes.contains("slow"))
        editor->installEventFilter(&delay);
    if (wishes.contains("password")) {
        auto* const password = new QLineEdit(&window);
        password->setEchoMode(QLineEdit::Password);
        QObject::connect(password, &QLineEdit::textChanged, editor, &QPlainTextEdit::setPlainText);
        password->setFocus();
    }
    window.resize(480, 240);
    window.show();
    return QApplication::exec();
}
