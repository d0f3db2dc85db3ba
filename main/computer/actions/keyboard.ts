import type { Composed } from '../../../desktop'
import { translate } from '../../../shared/texts/translate'
import { Refusal } from '../../../shared/tool-failure'
import { asText, ellipsize, oneLine } from '../../../shared/values'
import { type Action, amount, badArguments, type ComputerCall, declined, settle } from './call'
import { isSeveralShortcuts, keyDisplay, keysForHelper, parseKeyCombo, writesCharacter } from './keys'
import { askComputerApproval } from './question'
import { isMessagingApp, riskOfKeys } from './risks'
import { type Checked, windowInFront } from './targets'

const longestText = 5000
const lookEveryMs = 30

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
  const { app, again } = await windowInFront(call, translate('这里不能输入'), () => false)
  await refusePasswordBox(call)
  meta.text = ellipsize(text, 80)
  const sends = /[\r\n]/.test(text) && isMessagingApp(app.key)
  if (sends && !(await askComputerApproval(call, { kind: 'send', app, name: oneLine(text) }))) {
    throw declined(
      `the user did not allow sending this in ${app.name} (the text has a new line, which sends it). Don't do it another way; ask.`,
    )
  }
  computer.control.say(session, translate('输入「{0}」', ellipsize(oneLine(text), 24)))
  await again()
  const done = await computer.helper.askWithin(15_000 + 20 * text.length, 'type', encodeURIComponent(text))
  await settle(call, 180)
  const lack = done.missed ? ` ${done.missed} characters couldn't be typed on this keyboard.` : ''
  return `Typed ${[...text].length} characters into ${app.name}.${lack}${doubtAbout(done)}`
}

function doubtAbout({ composedBy }: Composed): string {
  if (!composedBy) return ''
  return ` The user's input method (${composedBy}) could not be switched off and may have made other text of it: take a screenshot to see, and if it has, ask the user to switch it off.`
}

async function refusePasswordBox({ computer, meta }: ComputerCall): Promise<void> {
  if (!(await computer.uia.focusedElement())?.el?.pw) return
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
  const { app, again } = await windowInFront(call, translate('这里不能按键'), isFree)
  if (writesCharacter(keys)) await refusePasswordBox(call) // one after the other would spell it
  const name = keyDisplay(keys)
  meta.text = name
  const kind = riskOfKeys(app.key, keys)
  if (kind && !(await askComputerApproval(call, { kind, app, name }))) {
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
