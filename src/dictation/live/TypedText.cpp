#include "dictation/live/TypedText.h"

#include "foundation/Log.h"
#include "platform/text/Unicode.h"

using platform::unicode::characterCount;
using Delete = LiveTyper::Delete;
using Insert = LiveTyper::Insert;

namespace {

constexpr int kMostRewrites = 2;
constexpr int kLongestKey = 200;     // milliseconds that a busy field may take
constexpr int kLongestMark = 3000;
constexpr auto kChanged = "field changed under the live text";

qsizetype codePoints(const QString& text)
{
    return text.toUcs4().size();
}

qsizetype behindCaret(const AXField::Read& read)
{
    return read.caret ? read.value.size() - *read.caret : 0;
}

}

TypedText::Performed TypedText::perform(const LiveTyper::Ops& ops)
{
    // An edit that also erases another take's text cannot be checked by what the field shows of this one.
    const auto* removal = ops.empty() ? nullptr : std::get_if<Delete>(&ops.front());
    const bool readsBack = !removal || removal->count <= characterCount(m_text);
    if (readsBack && !m_showsKeys && m_text.isEmpty())
        m_anchor = LiveTyper::anchor(look());

    Performed performed;
    if (removal && readsBack && !mayErase(removal->count))
        return performed;
    for (const LiveTyper::Op& op : ops) {
        const QString before = m_text;
        const int posted = post(op);
        performed.posted += posted;
        if (posted < LiveTyper::keystrokes({ op }))
            return performed;
        if (readsBack && m_showsKeys != false && !hasLanded(before)) {
            // When it was stopped meanwhile, the one who stopped it gives the reason.
            if (!isStopped())
                freezeOn("field did not show the live edit");
            return performed;
        }
    }
    performed.done = true;
    return performed;
}

bool TypedText::isUnchanged()
{
    const std::optional<AXField::Read> read = m_field.readBeforeCorrection();
    const bool isThere = !read || m_text.isEmpty() || LiveTyper::erasableEnd(*read, m_text);
    return !freezeOn(isThere ? LiveField::Objection() : kChanged);
}

bool TypedText::freezeOn(const LiveField::Objection& objection)
{
    if (objection && !m_frozenBecause) {
        stop();
        m_frozenBecause = objection;
        m_frozeAfterRelease = m_isReleased;
        Log::write("live: frozen — " + *objection);
    }
    return objection.has_value();
}

// The number of keystrokes that went out.
int TypedText::post(const LiveTyper::Op& op)
{
    const auto wentOut = [this](bool did) { return !freezeOn(did ? LiveField::Objection() : "no key could be sent"); };
    int posted = 0;
    if (const auto* removal = std::get_if<Delete>(&op)) {
        while (posted < removal->count && mayPress() && wentOut(m_field.backspace()))
            ++posted;
        m_text = LiveTyper::simulate({ Delete { posted } }, m_text);
        if (posted > 0)
            m_field.awaitKeys();
        m_isDue.setRemainingTime(posted * kLongestKey);
        return posted;
    }
    const QString& text = std::get<Insert>(op).text;
    m_field.prepare(text);
    for (const QString& chunk : LiveTyper::chunks(text)) {
        if (!mayPress() || !wentOut(m_field.type(chunk)))
            break;
        m_text += chunk;
        ++posted;
    }
    m_isDue.setRemainingTime(text.size() * kLongestKey);
    return posted;
}

bool TypedText::mayPress()
{
    if (isStopped() || freezeOn(m_field.windowMoved()))
        return false;
    return !freezeOn(m_field.awaitListeners() ? LiveField::Objection() : "the user typed") && !isStopped();
}

// Without any key or click a program may move its caret, or shorten what was typed.
bool TypedText::mayErase(int characters)
{
    const auto areOwn = [&] {
        const std::optional<AXField::Read> read = readBack();
        if (!read || !m_anchor)
            return !read || LiveTyper::erasableEnd(*read, m_text);
        return characterCount(owned(*read).value_or(QString())) >= characters;
    };
    return m_showsKeys != true || !freezeOn(eventually(areOwn) ? LiveField::Objection() : kChanged);
}

// Whether typing may go on after the edit that made the text of `before`.
bool TypedText::hasLanded(const QString& before)
{
    if (eventually([this] { return showsText(); }))
        return true;
    if (!m_showsKeys) {
        m_showsKeys = false;
        Log::write("live: this field's read-back does not follow the keys — typing unchecked");
        return true;
    }
    if (!catchUp()) {
        m_text = owned().value_or(before);
        return false;
    }
    return showsText() || eraseRemains(m_text, before.mid(m_text.size())) || rewrite();
}

// Backspaces that are only late would, with those of a rewrite, erase what stands before the take. Keys keep their order:
// once a mark has come and gone, none is on its way.
bool TypedText::catchUp()
{
    const QString mark = "¦";
    std::optional<QString> found = owned();
    if (!found || found->contains(mark) || !mayPress() || !m_field.type(mark))
        return false;
    m_isDue.setRemainingTime(kLongestMark);
    const bool hasCome = eventually([&] { return (found = owned()) && found->endsWith(mark); }, true);
    const bool isErased = mayPress() && m_field.backspace();     // a mark that comes late is erased, too
    const bool hasGone = eventually([&] { return (found = owned()) && !found->contains(mark); });
    if (!isErased || !hasGone)
        m_field.takeOut(mark);
    return hasCome && isErased && hasGone;
}

// True also when the field cannot be read: then nothing speaks against it.
bool TypedText::showsText()
{
    const std::optional<AXField::Read> read = readBack();
    if (!read)
        return true;
    if (!LiveTyper::holds(*read, m_text, m_anchor)) {
        if (m_showsKeys || !LiveTyper::holds(*read, m_text, std::nullopt))
            return false;
        m_anchor.reset();     // the keys are there, and the anchor was wrong from the start
    }
    m_showsKeys = true;
    m_following = behindCaret(*read);
    return true;
}

bool TypedText::rewrite()
{
    const std::optional<QString> found = owned();
    if (m_rewrites == kMostRewrites || !found || isStopped())
        return false;
    ++m_rewrites;
    const int count = int(characterCount(*found));
    Log::write(QString("live: keys did not land as typed — rewriting this take's %1 characters").arg(count));

    const QString wanted = std::exchange(m_text, *found);
    if (post(Delete { count }) < count || !(owns({}) || eraseRemains({}, *found))) {
        m_text = owned().value_or(*found);
        return false;
    }
    for (const QString& chunk : LiveTyper::chunks(wanted))
        if (!post(Insert { chunk }) || !owns(m_text))
            return false;
    Log::write("live: take rewritten");
    return true;
}

// Some toolkits take a character apart, and erase one code point of it with each Backspace.
bool TypedText::eraseRemains(const QString& kept, const QString& erased)
{
    std::optional<QString> found = owned();
    for (qsizetype more = codePoints(erased) - characterCount(erased); more > 0; --more) {
        if (!found || found->size() <= kept.size() || !(kept + erased).startsWith(*found, Qt::CaseInsensitive))
            return false;
        const std::optional<QString> before = found;
        if (!mayPress() || !m_field.backspace() || !eventually([&] { return (found = owned()) != before; }))
            return false;
        if (found && found->size() == kept.size())
            return owns(kept);
    }
    return false;
}

std::optional<AXField::Read> TypedText::look()
{
    std::optional<AXField::Read> read = m_field.readBack();
    if (!read || std::exchange(m_seen, read->value) != read->value)
        m_isWorking = true;
    return read;
}

// A field that has shown keys before and does not answer is busy, most likely with the last ones, and is asked again.
std::optional<AXField::Read> TypedText::readBack()
{
    std::optional<AXField::Read> read;
    eventually([&] { return (read = look()) || m_showsKeys != true; });
    return read;
}

std::optional<QString> TypedText::owned()
{
    const std::optional<AXField::Read> read = m_anchor ? readBack() : std::nullopt;
    return read ? owned(*read) : std::nullopt;
}

// A caret that has moved on has passed over text that is not the take's.
std::optional<QString> TypedText::owned(const AXField::Read& read) const
{
    return behindCaret(read) >= m_following ? LiveTyper::owned(read, *m_anchor) : std::nullopt;
}

bool TypedText::owns(const QString& text)
{
    return eventually([&] {
        const std::optional<AXField::Read> read = look();
        return read && LiveTyper::holds(*read, text, m_anchor);
    });
}

// A field that still changes, or has no time to answer, is working through its keys. That it works can also be taken for
// granted, as of a browser, which answers for a page that hangs.
bool TypedText::eventually(const std::function<bool()>& isShown, bool surelyWorks)
{
    for (int reads = 1; !isShown(); ++reads) {
        const bool isWorking = std::exchange(m_isWorking, false) || surelyWorks;
        if (isWorking && !isStopped() && !m_isDue.hasExpired())
            reads = 1;
        if (!m_field.waitAfter(reads))
            return false;
    }
    return true;
}
