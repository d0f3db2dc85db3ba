import { asText } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import { Refusal } from '../../../shared/tools/tool-failure'
import { isBrowserApp } from '../apps/tiers'
import { type Action, amount, badArguments, type ComputerCall, declined, settle } from './call'
import {
  areForPasting,
  endsSession,
  isSeveralKeys,
  keyDisplay,
  keysForHelper,
  opensMenu,
  parseKeyCombo,
  strokesIn,
  takesPicture,
  writesText,
} from './keys'
import { noPasswords, refusePasswordBox } from './passwords'
import { pressByKeys } from './presses'
import { refuseCommand, undoProgramName } from './programs'
import { askComputerApproval } from './question'
import { riskOfKeys } from './risks'
import { type Checked, windowInFront } from './targets'
import { doubtAbout, focusMovesMs, typeText } from './type-text'

const lookEveryMs = 30

export const keyboardActions = {
  type: typeText,

  async key(call) {
    const presses = Math.round(amount(call.args.repeat, 1, 1, 100))
    const told = await pressKeys(call, presses, async (keys, _, times) =>
      doubtAbout(await call.computer.helper.askWithin(10_000 + 100 * times, 'key', 'press', keys, times)),
    )
    await settle(call, 260)
    return told
  },

  hold_key(call) {
    const { helper } = call.computer
    return pressKeys(call, 1, async (keys, again) => {
      try {
        await helper.ask('key', 'down', keys)
        // Some systems repeat a held key, and the user's own Escape has to stop the work again soon.
        const isPress = /escape|enter|(?<!back)space/.test(keys)
        const seconds = isPress ? 0.1 : amount(call.args.duration, 1, 0.1, 10)
        await whileInFront(call, again, seconds * 1000)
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

/** Presses keys, and looks again before each press of those that may press a button: behind the first may come another. */
async function pressKeys(
  call: ComputerCall,
  presses: number,
  press: (keys: string, again: Checked['again'], times: number) => Promise<string>,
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
  if (isSeveralKeys(keys)) throw badArguments('a combination is modifiers and one key: press one after the other.')
  if (takesPicture(keys)) {
    const reason = 'that takes a picture of all apps, also of those you may not see: use the action screenshot.'
    throw new Refusal(translate('这里不能按键'), reason)
  }
  if (endsSession(keys)) throw new Refusal(translate('这里不能按键'), 'that would end the whole session.')
  const name = keyDisplay(keys)
  let app = ''
  let doubt = ''
  for (let done = 0; done < presses; ) {
    const { target, focused, alone } = await checkKeys(call, keys, name).catch(error => {
      if (!(error instanceof Refusal) || done === 0) throw error
      throw new Refusal(error.card, `${error.message} It has been pressed ${done} times.`, error.denied)
    })
    const times = alone ? 1 : presses - done
    meta.text = name
    app = target.app.name
    computer.control.say(session, translate('按 {0}', name))
    doubt = await computer.control.withEscFreed(session, keys, async () => {
      await target.again()
      return press(keysForHelper(keys), target.again, times)
    })
    await undoProgramName(call, target, focused)
    done += times
    if (done < presses) await settle(call, focusMovesMs)
  }
  return `Pressed ${name}${presses > 1 ? ` ×${presses}` : ''} in ${app}.${doubt}`
}

/** Makes sure that the keys may be pressed now. `alone`: only once, as something else may have the keyboard then. */
async function checkKeys(call: ComputerCall, keys: string[], name: string) {
  const { computer, meta } = call
  const isFree = (appKey: string) => appKey === 'shell' || (appKey === 'switcher' && keys.join() === 'escape')
  const target = await windowInFront(call, translate('这里不能按键'), isFree)
  const { app, win } = target
  if (app.key === 'shell' && keys.includes('f4') && strokesIn(keys).alt) {
    throw new Refusal(translate('这里不能按键'), 'on the desktop, that shuts the computer down.')
  }
  const focused = await computer.uia.focusedElement()
  // One after the other, keys would spell a password, and a menu may paste one.
  if (writesText(keys) || opensMenu(keys) || focused?.el?.type === 'MenuItem') await refusePasswordBox(call, focused)
  meta.text = name
  if (areForPasting(keys) && focused?.secretCopied) throw noPasswords()
  const strokes = strokesIn(keys)
  if (focused?.el && (writesText(keys) || (strokes.enter && focused.el.value))) {
    await refuseCommand(target, focused.el, strokes.enter ? (focused.el.value ?? '') : '')
  }
  const pressed = await pressByKeys(call, target, focused, strokes)
  const writes = focused?.el && /^(Edit|Document)$/.test(focused.el.type ?? '')
  // In a dialog that opens or saves files, keys work as in the file manager.
  const inFiles = win.cls === '#32770' ? riskOfKeys('explorer.exe', keys, writes) : undefined
  // A browser on Linux tells nothing of its pages, unless it was started for screen readers.
  const inPage = strokes.enter && !focused?.el && isBrowserApp(app.key) ? 'send' : undefined
  const kind = pressed?.risk ?? riskOfKeys(app.key, keys, writes) ?? inFiles ?? inPage
  if (kind) {
    if (!(await askComputerApproval(call, { kind, app, name: pressed?.about || name }))) {
      throw declined(`the user did not allow pressing ${name} in ${app.name} (it ${kind}s).`)
    }
    // Another dialog, or another price, may have come while the user answered.
    const [now, later] = await Promise.all([computer.helper.front(), computer.uia.focusedElement()])
    const comes = await pressByKeys(call, target, later, strokes)
    const isOther = now && now.hwnd !== win.hwnd && computer.apps.identify(now).key === app.key
    if (isOther || (comes?.risk && comes.about !== pressed?.about)) {
      const reason = 'what these keys would press has changed meanwhile. Take a screenshot first.'
      throw new Refusal(translate('这里不能按键'), reason)
    }
  }
  const presses = strokes.enter || (!writes && (strokes.space || strokes.letters !== ''))
  return { target, focused, alone: presses && focused?.el !== undefined }
}
