import type { Composed, UiaAnswer } from '../../../desktop'
import { translate } from '../../../shared/texts/translate'
import { Refusal } from '../../../shared/tool-failure'
import { asText, ellipsize, oneLine } from '../../../shared/values'
import { type Action, amount, badArguments, type ComputerCall, declined, settle } from './call'
import { isSeveralShortcuts, keyDisplay, keysForHelper, parseKeyCombo, writesText } from './keys'
import { askComputerApproval } from './question'
import { classifyClickTarget, isMessagingApp, isPasswordBox, isPressedByKeys, type Risk, riskOfKeys } from './risks'
import { type Checked, windowInFront } from './targets'

const longestText = 5000
const lookEveryMs = 30
const focusMovesMs = 80

export const keyboardActions = {
  type,

  key(call) {
    const presses = Math.round(amount(call.args.repeat, 1, 1, 100))
    return pressKeys(call, presses, async keys => {
      const done = await call.computer.helper.askWithin(10_000 + 100 * presses, 'key', 'press', keys, presses)
      await settle(call, 260)
      return doubtAbout(done)
    })
  },

  hold_key(call) {
    const { helper } = call.computer
    return pressKeys(call, 1, async (keys, again) => {
      try {
        await helper.ask('key', 'down', keys)
        await whileInFront(call, again, amount(call.args.duration, 1, 0.1, 10) * 1000)
      } finally {
        await helper.attempt('key', 'up', keys)
      }
      return ''
    })
  },
} satisfies Record<string, Action>

/** A held key repeats, in whichever app has the keyboard: Alt+F4 would close one after the other. */
async function whileInFront(call: ComputerCall, again: Checked['again'], ms: number): Promise<void> {
  try {
    for (const end = Date.now() + ms; Date.now() < end; await again()) await settle(call, lookEveryMs)
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
  }
}

async function type(call: ComputerCall): Promise<string> {
  const { computer, session, meta } = call
  const text = asText(call.args.text).toWellFormed()
  if (!text) throw badArguments('give the text to type in "text".')
  if (text.length > longestText) {
    throw new Refusal(
      translate('内容太长'),
      `at most ${longestText} characters at a time: type the rest in another step.`,
    )
  }
  const target = await windowInFront(call, translate('这里不能输入'), () => false)
  const { app } = target
  await refusePasswordBox(call)
  meta.text = ellipsize(text, 80)
  const sends = /[\r\n]/.test(text) && isMessagingApp(app.key)
  if (sends && !(await askComputerApproval(call, { kind: 'send', app, name: oneLine(text) }))) {
    throw declined(
      `the user did not allow sending this in ${app.name} (the text has a new line, which sends it). Don't do it another way; ask.`,
    )
  }
  computer.control.say(session, translate('输入「{0}」', ellipsize(oneLine(text), 24)))
  const done = await typeByFields(call, text, target)
  await settle(call, 180)
  const lack = done.missed ? ` ${done.missed} characters couldn't be typed on this keyboard.` : ''
  return `Typed ${[...text].length} characters into ${app.name}.${lack}${doubtAbout(done)}`
}

/** A tab moves the keyboard on, maybe to a password box or a button. */
async function typeByFields(call: ComputerCall, text: string, target: Checked) {
  const all: Composed & { missed: number } = { missed: 0 }
  for (let rest = text; rest; ) {
    const part = await nextPart(call, rest, target).catch(error => {
      if (!(error instanceof Refusal) || rest === text) throw error
      const typed = `The first ${text.length - rest.length} characters have been typed.`
      throw new Refusal(error.card, `${error.message} ${typed}`, error.denied)
    })
    const done = await call.computer.helper.askWithin(15_000 + 20 * part.length, 'type', encodeURIComponent(part))
    all.missed += done.missed ?? 0
    all.composedBy ??= done.composedBy
    rest = rest.slice(part.length)
    if (rest) await settle(call, focusMovesMs)
  }
  return all
}

/** As much as may be typed where the keyboard is now. */
async function nextPart(call: ComputerCall, rest: string, { app, again }: Checked): Promise<string> {
  const focused = await refusePasswordBox(call)
  const part = focused?.el ? (/^[^\t]*\t+/.exec(rest)?.[0] ?? rest) : rest
  if (focused?.el && /[ \r\n]/.test(part)) {
    const { name = '' } = focused.el
    if (isPressedByKeys(focused.el) === true) {
      const reason = `the keyboard is on "${ellipsize(name, 60)}", which this would press: click into a text box first.`
      throw new Refusal(translate('这里不能输入'), reason)
    }
    const kind = riskOfPressing(focused)
    if (kind && !(await askComputerApproval(call, { kind, app, name }))) {
      throw declined(`the user did not allow pressing "${name}" in ${app.name}. Don't do it another way; ask.`)
    }
  }
  await again()
  return part
}

/** What Enter or the space bar would do to the control that has the keyboard. */
function riskOfPressing(focused: UiaAnswer | null): Risk | undefined {
  return focused?.el && isPressedByKeys(focused.el) ? classifyClickTarget(focused).risk : undefined
}

function doubtAbout({ composedBy }: Composed): string {
  if (!composedBy) return ''
  return ` The user's input method (${composedBy}) could not be switched off and may have made other text of it: take a screenshot to see, and if it has, ask the user to switch it off.`
}

/** Answers what has the keyboard, as far as that is known. */
export async function refusePasswordBox({ computer, meta }: ComputerCall): Promise<UiaAnswer | null> {
  const focused = await computer.uia.focusedElement()
  if (!focused?.el || !isPasswordBox(focused.el)) return focused
  meta.text = ''
  throw new Refusal(
    translate('密码要你自己输入'),
    'the keyboard is in a password box: never type passwords. Ask the user to type it themselves.',
  )
}

async function pressKeys(
  call: ComputerCall,
  presses: number,
  press: (keys: string, again: Checked['again']) => Promise<string>,
) {
  const { computer, session, meta } = call
  const text = asText(call.args.text)
  const keys = parseKeyCombo(text)
  if (!keys) {
    throw new Refusal(
      translate('不认识这个按键'),
      `"${text}" isn't a key or combination (e.g. "Return", "ctrl+s", "alt+Tab").`,
    )
  }
  if (isSeveralShortcuts(keys)) throw badArguments('a combination is modifiers and one key: press one after the other.')
  const isFree = (appKey: string) => appKey === 'shell' || (appKey === 'switcher' && keys.join() === 'escape')
  if (keys.includes('printscreen')) {
    const reason = 'that takes a picture of all apps, also of those you may not see: use the action screenshot.'
    throw new Refusal(translate('这里不能按键'), reason)
  }
  const { app, win, again } = await windowInFront(call, translate('这里不能按键'), isFree)
  // One after the other, keys would spell a password.
  const focused = writesText(keys) ? await refusePasswordBox(call) : await computer.uia.focusedElement()
  const name = keyDisplay(keys)
  meta.text = name
  // In a dialog that opens or saves files, keys work as in the file manager.
  const inFiles = win.cls === '#32770' && focused?.el?.type !== 'Edit' ? riskOfKeys('explorer.exe', keys) : undefined
  const pressing = keys.some(key => /^(enter|numpadenter|space)$/.test(key)) ? riskOfPressing(focused) : undefined
  const kind = pressing ?? riskOfKeys(app.key, keys) ?? inFiles
  const what = (pressing && focused?.el?.name) || name
  if (kind && !(await askComputerApproval(call, { kind, app, name: what }))) {
    throw declined(
      `the user did not allow pressing ${name} in ${app.name} (it ${kind}s). Don't do it another way; ask.`,
    )
  }
  computer.control.say(session, translate('按 {0}', name))
  const doubt = await computer.control.withEscFreed(session, keys, async () => {
    await again()
    return press(keysForHelper(keys), again)
  })
  return `Pressed ${name}${presses > 1 ? ` ×${presses}` : ''} in ${app.name}.${doubt}`
}
