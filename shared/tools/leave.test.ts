/*
 * Checks that terms joined by `narrowest` give the same mode whichever side comes first, under
 * each workspace setting.
 */
import { expect, test } from 'vitest'
import { modeOf, narrowest, type Terms } from './leave'

const chosen = (wsMode: Terms['wsMode']): Terms => ({ wsMode, wsModeChosen: true })

test.each<[Terms, Terms, string]>([
  [{}, {}, 'ask auto full'],
  [{ wsMode: 'auto' }, {}, 'ask auto auto'],
  [{ wsMode: 'auto' }, chosen('full'), 'ask auto auto'],
  [chosen('full'), {}, 'ask auto full'],
  [chosen('full'), chosen('full'), 'full full full'],
  [chosen('full'), chosen('ask'), 'ask ask ask'],
])('work that keeps to %j and %j is as free as %s, as the settings change', (one, other, wanted) => {
  for (const request of [narrowest(one, other), narrowest(other, one)]) {
    // With "auto" and a chosen "full", the join is an unchosen "auto", so a setting of "ask" still
    // wins.
    const modes = (['ask', 'auto', 'full'] as const).map(mode => modeOf({ request, settings: { workspace: { mode } } }))
    expect(modes.join(' ')).toBe(wanted)
  }
})
