/*
 * Types a text into the window that has the keyboard, part by part, and reports what came of it.
 * `typeText` settles what concerns the whole text: its length, the window's tier and the consent
 * to send. `typeByFields` then loops: `nextPart` looks at the focused element afresh and cuts off
 * what may go there, the helper types it, and a pause follows if more is left. The checks are
 * repeated for each part because a tab or Enter in the one before may have changed where the next
 * strokes land.
 */
import type { Composed, UiaAnswer } from '../../../desktop'
import { asText, ellipsize, messageOf, oneLine } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import { Refusal } from '../../../shared/tools/tool-failure'
import { isBrowserApp } from '../apps/tiers'
import { badArguments, type ComputerCall, declined, settle } from './call'
import { refusePasswordBox } from './passwords'
import { isInQuestion, pressByKeys } from './presses'
import { refuseCommand, undoProgramName } from './programs'
import { askComputerApproval } from './question'
import { isMessagingApp, isPressedByKeys } from './risks'
import { type Checked, windowInFront } from './targets'

const longestText = 5000
export const focusMovesMs = 80
const upToTab = /^[^\t]*\t+/
/** Tabs and Enter come alone: what they do depends on the text before them. */
const textOrKey = /^([^\t\r\n]+|\t+|\r\n?|\n)/

export async function typeText(call: ComputerCall): Promise<string> {
  const { computer, session, meta } = call
  // Half a surrogate pair would make `encodeURIComponent` throw later, with other parts perhaps
  // typed already, so it is replaced up front.
  const text = asText(call.args.text).toWellFormed()
  if (!text) throw badArguments('give the text to type in "text".')
  if (text.length > longestText) {
    throw new Refusal(
      translate('内容太长'),
      `at most ${longestText} characters at a time: type the rest in another step.`,
    )
  }
  // No app is exempt here: typing needs the full tier wherever the keyboard is.
  const target = await windowInFront(call, translate('这里不能输入'), () => false)
  const { app } = target
  await refusePasswordBox(call)
  meta.text = ellipsize(text, 80)
  const sends = /[\r\n]/.test(text) && isMessagingApp(app.key)
  // A line break anywhere counts: "hi\nbye" would send "hi" midway, so the question comes before
  // the first stroke.
  if (sends && !(await askComputerApproval(call, { kind: 'send', app, name: oneLine(text) }))) {
    throw declined(`the user did not allow sending this in ${app.name} (the text has a new line, which sends it).`)
  }
  computer.control.say(session, translate('输入「{0}」', ellipsize(oneLine(text), 24)))
  const done = await typeByFields(call, text, target)
  await settle(call, 180)
  const blind = isBrowserApp(app.key) && !(await computer.uia.focusedElement())?.el
  const care = blind ? ` ${app.name} doesn't tell which box has the keyboard: never type passwords there.` : ''
  const lack = done.missed ? ` ${done.missed} characters couldn't be typed on this keyboard.` : ''
  return `Typed ${[...text].length} characters into ${app.name}.${lack}${care}${doubtAbout(done)}`
}

/** A tab moves the keyboard on, maybe to a password box, and Enter may open another page or a question. */
async function typeByFields(call: ComputerCall, text: string, target: Checked) {
  const all: Composed & { missed: number } = { missed: 0 }
  for (let rest = text; rest; ) {
    // A refusal of the first part passes unchanged. A later one also says how much is in: for
    // "ab\tc" refused at "c", 4 - 1 = 3 characters.
    const { part, focused } = await nextPart(call, rest, target).catch(error => {
      if (!(error instanceof Refusal) || rest === text) throw error
      const typed = `The first ${text.length - rest.length} characters have been typed.`
      throw new Refusal(error.card, `${error.message} ${typed}`, error.denied)
    })
    // Where this part begins, taken before `rest` is cut: after 10 typed characters, the helper's
    // "3 characters" becomes "13 characters".
    const typed = text.length - rest.length
    const writing = call.computer.helper.askWithin(15_000 + 20 * part.length, 'type', encodeURIComponent(part))
    const done = await writing.catch(error => {
      // The helper counts from the beginning of this part.
      throw new Error(messageOf(error).replace(/\d+(?= characters)/, count => `${Number(count) + typed}`))
    })
    await undoProgramName(call, target, focused)
    all.missed += done.missed ?? 0
    all.composedBy ??= done.composedBy
    rest = rest.slice(part.length)
    if (rest) await settle(call, focusMovesMs)
  }
  return all
}

/** As much as may be typed where the keyboard is now. */
async function nextPart(
  call: ComputerCall,
  rest: string,
  target: Checked,
): Promise<{ part: string; focused: UiaAnswer | null }> {
  const focused = await refusePasswordBox(call)
  // Without an element there is nothing to judge the strokes by, so the rest goes as one part and
  // the loop ends.
  if (!focused?.el) {
    await target.again()
    return { part: rest, focused }
  }
  const { name = '', type } = focused.el
  // A calculator takes what is typed, whichever of its buttons has the keyboard.
  const isTaken = type === 'Button' && !/[ \t\r\n]/.test(rest) && !(await isInQuestion(call, target, focused))
  // On a calculator's button "12+5" gets through, but "12 + 5" does not, as the space could press
  // the button.
  if (isPressedByKeys(focused.el) === true && !isTaken) {
    const reason = `the keyboard is on "${ellipsize(name, 60)}", which this would press: click into a text box first.`
    throw new Refusal(translate('这里不能输入'), reason)
  }
  await refuseCommand(target, focused.el, rest)
  // In a document "a\tb\n" splits into "a\t" and "b\n", elsewhere into "a", "\t", "b" and "\n".
  // Without a tab, `upToTab` finds nothing and the default takes the whole rest.
  const [part = rest] = (type === 'Document' ? upToTab : textOrKey).exec(rest) ?? []
  const strokes = {
    enter: /[\r\n]/.test(part),
    space: part.includes(' '),
    letters: part.replace(/\s/g, ''),
    alt: false,
  }
  const press = await pressByKeys(call, target, focused, strokes)
  if (press?.risk && !(await askComputerApproval(call, { kind: press.risk, app: target.app, name: press.about }))) {
    throw declined(`the user did not allow pressing "${press.name}" in ${target.app.name}, which this text does.`)
  }
  // Comes last because the question above may have stood open for a while, and the window may have
  // changed meanwhile.
  await target.again()
  return { part, focused }
}

/** What an input method may have made of it. */
export function doubtAbout({ composedBy }: Composed): string {
  if (!composedBy) return ''
  return ` The user's input method (${composedBy}) could not be switched off and may have made other text of it: take a screenshot to see, and if it has, ask the user to switch it off.`
}
