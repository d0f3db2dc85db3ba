/*
 * Tries the helper, the window list, the element under the pointer and a screenshot in turn,
 * filling one result as it goes. A failure ends the run but keeps what was found by then, and ok
 * turns true only after the last step.
 */
import { messageOf } from '../../shared/basics/values'
import type { ComputerCheckResult } from '../../shared/tools/computer'
import { dataUrlOf, log } from '../shell'
import type { Computer } from './computer'
import { newSession } from './session'
import { atMostWide } from './sight/pictures'

/** Tries all that computer use needs, without clicking anything. It looks as a conversation without grants would. */
export async function checkComputerUse({ helper, uia, apps, sight, onWindows }: Computer) {
  const result: ComputerCheckResult = { ok: false }
  try {
    const { dpi, admin } = await helper.ask('hello')
    Object.assign(result, { dpi, admin })
    const [pointer, wins] = await Promise.all([helper.ask('cursor'), helper.windows()])
    result.windows = wins.filter(({ ghost, min }) => !ghost && !min).length
    const running = apps.groupWindowsByApp(wins)
    result.apps = running.slice(0, 24).map(({ app }) => app.name)
    const answer = await uia.elementAt(pointer)
    if (answer?.el?.name) result.control = { name: answer.el.name, kind: answer.el.kind || answer.el.type || '' }
    // Set on Windows only: false when the lookup gave null, absent elsewhere.
    if (onWindows) result.uia = answer !== null
    // This session is made directly and never enters the map in Computer, so the check can't pick
    // up a conversation's grants.
    const { picture, hidden, geometry } = await sight.takeScreenshot(newSession(''))
    result.shot = dataUrlOf('image/png', await (await atMostWide(picture, 720)).png())
    result.size = geometry.size
    result.hidden = hidden.map(({ name }) => name)
    result.ok = true
  } catch (error) {
    result.error = messageOf(error)
  }
  log('computer: check', { ...result, ...(result.shot && { shot: '[picture]' }) })
  return result
}
