/*
 * Finds the element of a process that has the keyboard, reads its text, caret and selection, and
 * deletes text before the caret. focused() trusts the noted elements and searches the program's
 * tree only without one; textAtCaret() goes inward through embedded objects to the paragraph with
 * the caret. Offsets from the bus pass through position(), as programs count differently. A
 * question without an answer mostly ends in none, which is kept apart from an empty selection.
 */
#include <algorithm>

#include <QDeadlineTimer>

#include "platform/desktop/AccessibilityBus.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/SerialQueue.h"

namespace platform::accessibility {

namespace {

// Elements that hold all of their text. Others are one paragraph of a selection that may go on in the next.
constexpr uint kWholeTexts[] = { bus::kLabel, bus::kTerminal, bus::kText, bus::kEntry };

// Stands for what is no text, such as a picture or a paragraph of its own.
constexpr QChar kObject = QChar::ObjectReplacementCharacter;

// The outermost one with text: Qt also calls the inside of an editor focused, and browsers the frame around a page.
std::optional<Element> focusedBelow(const Element& parent, const QDeadlineTimer& deadline)
{
    for (const Element& child : children(parent)) {
        // After the deadline the remaining children are skipped without a question, so the search
        // unwinds quickly from any depth.
        const auto states = deadline.hasExpired() ? std::nullopt : bus::states(child);
        if (!states || !states->has(bus::kShowing))
            continue;
        // A focused element without text, such as a frame, is searched further instead of
        // returned.
        if (states->has(bus::kFocused) && bus::property(child, "Text", "CharacterCount").isValid())
            return child;
        // Elements that manage their descendants, large tables for example, can have too many
        // children to walk.
        if (const auto found = states->has(bus::kManagesDescendants) ? std::nullopt : focusedBelow(child, deadline))
            return found;
    }
    return std::nullopt;
}

struct Selection {
    int start = 0;
    int end = 0;
};

// Empty when nothing is selected; none when the element cannot tell.
std::optional<Selection> selection(const Element& element)
{
    const QVariant count = bus::ask(element, "Text", "GetNSelections");
    if (!count.isValid())
        return std::nullopt;
    if (count.toInt() == 0)
        return Selection();
    const QVariantList range = bus::ask(element, "Text", "GetSelection", { 0 }).toList();
    // A selection was counted, so a missing or empty range contradicts it and means that the
    // element cannot tell.
    if (range.size() != 2 || range[0] == range[1])
        return std::nullopt;
    // The ends may come in reverse: 9 and 4 become 4 to 9.
    return Selection { std::min(range[0].toInt(), range[1].toInt()), std::max(range[0].toInt(), range[1].toInt()) };
}

std::optional<QString> selectedText(const Element& element)
{
    const std::optional<Selection> range = selection(element);
    if (!range)
        return std::nullopt;
    if (range->start == range->end)
        return QString();
    const QString text = bus::ask(element, "Text", "GetText", { range->start, range->end }).toString();
    // The range was not empty, so empty text is a failure. With an object inside, the text would
    // lack what that object holds.
    return text.isEmpty() || text.contains(kObject) ? std::nullopt : std::optional(text);
}

std::optional<FocusedElement> readSelected(pid_t process)
{
    const std::optional<Element> element = bus::lastFocused(process);
    const std::optional<uint> role = element ? bus::role(*element) : std::nullopt;
    if (!role)
        return std::nullopt;
    FocusedElement found { .isTerminal = role == bus::kTerminal, .selectedText = std::nullopt };
    // Reported as nothing selected, without asking for its text. Roles outside the two branches
    // keep none.
    if (role == bus::kPassword)
        found.selectedText = QString();
    else if (std::ranges::find(kWholeTexts, *role) != std::end(kWholeTexts))
        found.selectedText = selectedText(*element);
    return found;
}

// Some programs count UTF-16 units and others code points; the length that they tell shows which.
qsizetype position(const QString& value, int offset, int toldLength)
{
    // Equal lengths mean UTF-16 units, or text without surrogate pairs, where both counts agree.
    if (toldLength == value.size())
        return std::min<qsizetype>(offset, value.size());
    qsizetype at = 0;
    // Steps over code points: in a text of one letter, one emoji and one letter, told as 3 long
    // but 4 units here, offset 2 becomes 3.
    for (; offset > 0 && at < value.size(); --offset)
        at += value[at].isHighSurrogate() ? 2 : 1;
    return at;
}

// Firefox pads each pair of surrogates with a character that the field does not hold.
QString unpadded(QString value)
{
    return value.remove(QChar::ByteOrderMark);
}

std::optional<Element> objectAt(const Element& element, int offset)
{
    // Three steps lead to the object: the offset gives the number of a link, negative if there is
    // none, the number gives the link, and the link its first object.
    const QVariant index = bus::ask(element, "Hypertext", "GetLinkIndex", { offset });
    const auto link = index.isValid() && index.toInt() >= 0
        ? bus::elementIn(bus::ask(element, "Hypertext", "GetLink", { index }))
        : std::nullopt;
    return link ? bus::elementIn(bus::ask(*link, "Hyperlink", "GetObject", { 0 })) : std::nullopt;
}

std::optional<Text> textAtCaret(const Element& element, int depth)
{
    // Bounds the questions asked, even if elements contain each other in a circle.
    constexpr int kDeepest = 8;
    const std::optional<uint> role = bus::role(element);
    // Each question here is asked only if the one before was answered, so a hanging program does
    // not cost a timeout for all of them. A password field stops the chain before its text is
    // asked for.
    const QVariant length =
        role && role != bus::kPassword ? bus::property(element, "Text", "CharacterCount") : QVariant();
    const QVariant told = length.isValid() ? bus::ask(element, "Text", "GetText", { 0, -1 }) : QVariant();
    const QVariant caret = told.isValid() ? bus::property(element, "Text", "CaretOffset") : QVariant();
    if (!caret.isValid())
        return std::nullopt;

    const QString value = told.toString();
    Text text { unpadded(value), std::nullopt, 0 };
    if (caret.toInt() < 0)
        return text;
    const auto place = [&](int offset) { return position(value, offset, length.toInt()); };
    // A caret right before an object character belongs to the element behind it. Negative carets
    // have returned above, as sliced() takes none.
    if (depth < kDeepest && QStringView(value).sliced(place(caret.toInt())).startsWith(kObject)) {
        const std::optional<Element> paragraph = objectAt(element, caret.toInt());
        // An inner text without a caret is passed over, and the outer one serves.
        if (auto inner = paragraph ? textAtCaret(*paragraph, depth + 1) : std::nullopt; inner && inner->caret)
            return inner;
    }
    Selection range = selection(element).value_or(Selection());
    // Without a selection the range shrinks to the caret, so both cases share the lines below.
    if (range.start == range.end)
        range = { caret.toInt(), caret.toInt() };
    // Counted without padding, to fit the returned value: an emoji, its pad and one letter are 4
    // units, but the caret is 3.
    text.caret = int(unpadded(value.left(place(range.start))).size());
    if (range.end > range.start)
        text.selected = int(unpadded(value.left(place(range.end))).size()) - *text.caret;
    return text;
}

}

std::optional<Element> focused(pid_t process)
{
    if (auto element = bus::lastFocused(process))
        return element;

    // It got the keyboard before anybody listened.
    constexpr int kSearch = 100;     // milliseconds
    const std::optional<Element> root = application(process);
    const std::optional<Element> found = root ? focusedBelow(*root, QDeadlineTimer(kSearch)) : std::nullopt;
    // An event may have come in during the search; it is newer, so the found element must not be
    // put before it.
    if (found && !bus::lastFocused(process))
        bus::noteFocused(*found);
    return found;
}

std::optional<Kind> kind(const Element& element)
{
    const std::optional<uint> role = bus::role(element);
    if (role == bus::kPassword)
        return Kind::Password;
    if (role == bus::kTerminal)
        return Kind::Terminal;
    // Asked only when the role settles nothing; a missing role compares unequal above and ends in
    // none here.
    const auto states = role ? bus::states(element) : std::nullopt;
    if (!states)
        return std::nullopt;
    return states->has(bus::kEditable) ? Kind::Editable : Kind::Other;
}

std::optional<Text> text(const Element& element)
{
    return textAtCaret(element, 0);
}

bool takeOut(const Element& element, const QString& text)
{
    // Kept with any padding, since the offsets sent back must fit the element's own count.
    const QString value = bus::ask(element, "Text", "GetText", { 0, -1 }).toString();
    const int length = bus::property(element, "Text", "CharacterCount").toInt();
    const qsizetype caret = position(value, bus::property(element, "Text", "CaretOffset").toInt(), length);
    // The nearest match before the caret, which need not touch it: for "ab" in "ab cd ab" with the
    // caret at 8, start is 6.
    const qsizetype start = value.left(caret).lastIndexOf(text);
    // The way back from position(): for an element that counts code points, index 2 after one
    // emoji becomes 1.
    const auto offset = [&](qsizetype at) { return int(length == value.size() ? at : value.left(at).toUcs4().size()); };
    return start >= 0
        && bus::ask(element, "EditableText", "DeleteText", { offset(start), offset(start + text.size()) }).toBool();
}

std::optional<FocusedElement> focusedElement(pid_t process)
{
    expectMainThread();
    constexpr double kAllAnswers = 0.1;     // seconds
    using Answer = std::optional<std::optional<FocusedElement>>;
    // Shared, because the answer may come after the wait has ended. The outer optional tells
    // whether it came, the inner one what it was.
    const auto answer = std::make_shared<Answer>();
    inBackground([answer, process] {
        const auto element = readSelected(process);
        // Written on the main thread, which also reads it, so it needs no lock.
        onMain([answer, element] { *answer = element; });
    });
    turnUntil([&answer] { return answer->has_value(); }, kAllAnswers);
    return answer->value_or(std::nullopt);
}

}
