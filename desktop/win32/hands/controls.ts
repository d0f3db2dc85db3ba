import { setTimeout as wait } from 'node:timers/promises'
import type { Point } from '../../api'
import type { UiaAnswer, UiaElement } from '../../hands/protocol'
import { serve } from '../../hands/serve'
import { controlAt, focusedControl, focusWithin } from '../calls/accessibility'
import { openAutomation } from '../calls/automation'
import { isSecretCopied } from '../calls/clipboard'
import { attempt, startCom } from '../calls/com'
import { shownIn } from '../calls/contents'
import type { Handle } from '../calls/library'
import {
  classOf,
  enteredIn,
  frontWindow,
  hasArrows,
  keyboardOf,
  openMenu,
  processOf,
  threadOf,
  windowAt,
} from '../calls/windows'

/** Each answers a control, then what it lies in. */
interface Finder {
  at(point: Point): Iterable<UiaElement>
  focused(): Iterable<UiaElement>
}

const browserWindow = /^Chrome_/
const findsItsControlsMs = 800
/** A dialog within a page is some steps up from its button. */
const ancestors = 6

/** Tells what the controls inside windows are, until the program that asks goes. */
export function serveControls(): void {
  startCom()
  const older: Finder = { at: controlAt, focused: focusedControl }
  const finders = [attempt(openAutomation) ?? older, older]
  const known = new Set<number>()

  async function answer(window: Handle, ask: (finder: Finder) => Iterable<UiaElement>): Promise<UiaAnswer> {
    const find = () => firstOf(finders.map(finder => () => nearest(ask(finder))))
    const app = processOf(window)
    // An app made with a browser looks for its controls when it is first asked, and until then names the whole page.
    if (browserWindow.test(classOf(window)) && !known.has(app)) {
      known.add(app)
      find()
      await wait(findsItsControlsMs)
    }
    const found = find()
    if (!found) throw new Error('uia')
    return found
  }

  serve(
    {
      async uia(x, y) {
        const point = { x: Number(x), y: Number(y) }
        const found = await answer(windowAt(point), finder => finder.at(point))
        return hasArrows(point) ? { ...found, el: { ...found.el, type: 'Spinner' } } : found
      },
      /** A menu takes the keyboard from the control below it only for a while, so that is told, too. */
      async focused() {
        const below = answer(frontWindow(), finder => finder.focused()).then(withValue)
        const secretCopied = isSecretCopied()
        const menu = openMenu(frontWindow())
        if (!menu) return { ...(await below), secretCopied }
        const [entry] = attempt(() => [...focusWithin(menu)]) ?? []
        const { el, up = [] } = await below.catch((): UiaAnswer => ({}))
        return { el: { ...entry, type: 'MenuItem' }, up: el ? [el, ...up] : [], secretCopied }
      },
      async shown(window) {
        const handle = Number(window)
        return shownIn(openMenu(handle) || handle)
      },
    },
    async () => {},
  )
}

function withValue(answer: UiaAnswer): UiaAnswer {
  const value = enteredIn(keyboardOf(threadOf(frontWindow())).focus)
  return answer.el && value ? { ...answer, el: { ...answer.el, value } } : answer
}

function firstOf<T>(asks: (() => T | null)[]): T | null {
  for (const ask of asks) {
    const found = attempt(ask)
    if (found) return found
  }
  return null
}

function nearest(control: Iterable<UiaElement>): UiaAnswer | null {
  const chain: UiaElement[] = []
  for (const one of control) if (chain.push(one) > ancestors) break
  const [el, ...up] = chain
  return el ? { el, up } : null
}
