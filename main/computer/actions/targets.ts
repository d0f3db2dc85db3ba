import type { AppTier } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { Refusal } from '../../../shared/tools/tool-failure'
import type { Target } from '../apps/apps'
import { checkTier } from '../apps/tiers'
import type { ComputerCall } from './call'
import type { Spot } from './points'

/**
 * A window that an action may touch. Windows come, go and move while the user answers a question or the pointer glides,
 * so it is asked for `again` right before the input.
 */
export interface Checked extends Target {
  again(): Promise<void>
}

/** `card`: what the user reads when it may not. */
export function windowAt(
  call: ComputerCall,
  { phys }: Spot,
  needed: AppTier | ((target: Target) => AppTier),
  card: string,
): Promise<Checked> {
  const { computer, session } = call
  return checked(call, card, async () => {
    const target = computer.apps.targetOf(session, await computer.helper.at(phys))
    const tier = typeof needed === 'string' ? needed : target ? needed(target) : 'click'
    return { target, objection: checkTier(target, tier) }
  })
}

/** The window that has the keyboard. `isFree`: these keys need no grant there. */
export function windowInFront(call: ComputerCall, card: string, isFree: (appKey: string) => boolean): Promise<Checked> {
  const { computer, session } = call
  return checked(call, card, async () => {
    const target = computer.apps.targetOf(session, await computer.helper.front())
    if (target && isFree(target.app.key)) return { target, objection: null }
    if (target?.app.key === 'shell') {
      return {
        target,
        objection: 'the keyboard is on the desktop or taskbar, not in an app — click into the app first.',
      }
    }
    const reason = checkTier(target, 'full')
    return { target, objection: reason && `the keyboard is in ${target?.app.name ?? 'no window'}: ${reason}` }
  })
}

/** There, files are dropped and pasted. */
export const isAmongFiles = ({ app }: Target): boolean => app.key === 'shell' || app.key === 'explorer.exe'

/** What is dropped into another app is written there, as if it were typed. */
export function neededForDrop(from: string) {
  return (target: Target): AppTier => (target.app.key === from || isAmongFiles(target) ? 'click' : 'full')
}

/** The user's hand came in the middle of an action. `done`: how far it was. */
export function takenByUser(done = ''): Refusal {
  const text = `the user took the computer in the middle of this${done && ` (${done})`}. Take a screenshot first, then decide again.`
  return new Refusal(translate('你刚用过电脑，模型要先重新看一眼'), text)
}

type LookUp = () => Promise<{ target: Target | undefined; objection: string | null }>

async function checked({ meta, session, signal }: ComputerCall, card: string, lookUp: LookUp): Promise<Checked> {
  async function check(): Promise<Target> {
    const { target, objection } = await lookUp()
    signal.throwIfAborted()
    if (target) meta.app = target.app.name
    if (objection || !target) throw new Refusal(card, objection ?? '')
    return target
  }
  const first = await check()
  return {
    ...first,
    async again() {
      const { app } = await check()
      if (session.paused) throw takenByUser()
      if (app.key === first.app.key) return
      throw new Refusal(
        card,
        `${app.name} has taken the place of ${first.app.name} meanwhile. Take a screenshot first.`,
      )
    },
  }
}
