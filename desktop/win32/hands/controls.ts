import type { UiaAnswer, UiaElement } from '../../hands/protocol'
import { serve } from '../../hands/serve'
import { controlAt, focusedControl } from '../calls/accessibility'
import { openAutomation } from '../calls/automation'
import { attempt, startCom } from '../calls/com'

/** Tells what the controls inside windows are, until the program that asks goes. */
export function serveControls(): void {
  startCom()
  const automation = attempt(openAutomation)
  serve(
    {
      uia: async (x, y) => {
        const point = { x: Number(x), y: Number(y) }
        return firstAnswer(automation && (() => automation.at(point)), () => controlAt(point))
      },
      focused: async () => firstAnswer(automation?.focused, focusedControl),
    },
    async () => {},
  )
}

/** `ways` to the control, which is followed by what it lies in. */
function firstAnswer(...ways: ((() => Iterable<UiaElement>) | null | undefined)[]): UiaAnswer {
  for (const way of ways) {
    const found = way && attempt(() => nearest(way()))
    if (found) return found
  }
  throw new Error('uia')
}

function nearest([el, parent, next]: Iterable<UiaElement>): UiaAnswer | null {
  return el ? { el, up: [parent, next].filter(up => up !== undefined) } : null
}
