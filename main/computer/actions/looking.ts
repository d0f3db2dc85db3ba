/*
 * Carries out the requests that only look: a picture of the whole screen, an enlarged part of it,
 * the pointer's place, or a pause. Both kinds of picture end in present, which saves a copy for
 * the card, marks the session's view as fresh and packs the image in the form the call expects.
 * The pointer's place is given in pixels of the session's last shot, so without one it is refused.
 */
import { ellipsize } from '../../../shared/basics/values'
import type { ContentPart } from '../../../shared/models/provider-messages'
import { translate } from '../../../shared/texts/translate'
import { Refusal } from '../../../shared/tools/tool-failure'
import { holds, scaledSize, toShotPoint } from '../sight/geometry'
import type { HiddenArea } from '../sight/mask'
import { modelShotUrl } from '../sight/pictures'
import type { MaskedPicture } from '../sight/sight'
import { type Action, amount, badArguments, type ComputerCall, numbersIn, settle } from './call'

/** The actions that change nothing. */
export const lookingActions = {
  async screenshot(call) {
    const { computer, session } = call
    computer.control.say(session, translate('查看屏幕'))
    const shot = await computer.sight.takeScreenshot(session)
    const { size, display } = shot.geometry
    const ids = computer.platform.screen.displays().map(({ id }) => id)
    // Displays are numbered from 1 in the platform's order and mentioned only when there are
    // several: the second of two gives ", display 2 of 2".
    const which = ids.length > 1 ? `, display ${ids.indexOf(display.id) + 1} of ${ids.length}` : ''
    return present(call, shot, `The screen (${size.width}×${size.height}${which}).`, 'the screen now')
  },

  async zoom(call) {
    const { computer, session } = call
    const region = numbersIn(call.args.region, 4)
    if (!region) throw badArguments('give region as [x0, y0, x1, y1] in screenshot pixels.')
    computer.control.say(session, translate('查看屏幕'))
    const { geometry, show } = await computer.sight.look(session)
    const { size, phys } = geometry
    const [x0 = 0, y0 = 0, x1 = 0, y1 = 0] = region
    // The corners may come in either order and reach past the edge: in a picture 1280 wide, x0 =
    // 1300 and x1 = 900 give left 900 and right 1280.
    const [left, right] = [Math.max(0, Math.min(x0, x1)), Math.min(size.width, Math.max(x0, x1))]
    const [top, bottom] = [Math.max(0, Math.min(y0, y1)), Math.min(size.height, Math.max(y0, y1))]
    // Tested after clipping, so a region wholly outside is refused too: from 1300 to 1400 in a
    // width of 1280 leaves 1280 - 1300 = -20.
    if (right - left < 4 || bottom - top < 4) throw badArguments('the region is too small.')

    const across = (x: number) => phys.x + Math.round((x * phys.width) / size.width)
    const down = (y: number) => phys.y + Math.round((y * phys.height) / size.height)
    // Sizes are differences of rounded edges, so the part ends exactly where its right and bottom
    // edges map to.
    const part = {
      x: across(left),
      y: down(top),
      width: across(right) - across(left),
      height: down(bottom) - down(top),
    }
    // The factor is at most 2 and keeps within the screenshot's size: for 1280×800, a part of
    // 400×400 gets 2, one of 1600×400 gets 0.8.
    const zoomed = scaledSize(part, Math.min(size.width / part.width, size.height / part.height, 2))
    const heading = `Region [${left}, ${top}, ${right}, ${bottom}] of the screenshot, shown at ${zoomed.width}×${zoomed.height}. Coordinates for actions are still those of the full screenshot.`
    return present(call, await show(part, zoomed), heading, 'the zoomed part of the screen')
  },

  async cursor_position({ computer, session: { shot } }) {
    if (!shot) throw new Refusal(translate('不知道鼠标在哪'), 'take a screenshot first.')
    const pointer = await computer.helper.pointer()
    if (!pointer) throw new Refusal(translate('不知道鼠标在哪'), 'the pointer position is unknown.')
    const { x, y } = toShotPoint(shot, pointer)
    return holds(shot.size, { x, y }) ? `X=${x}, Y=${y}` : 'The pointer is on another screen than the one shown.'
  },

  async wait(call) {
    // A duration of 0 counts as not given and waits 1 second; 50 becomes 30.
    const seconds = amount(call.args.duration, 1, 0, 30)
    call.meta.text = `${seconds}s`
    call.computer.control.say(call.session, translate('等待'))
    await settle(call, seconds * 1000)
    return `Waited ${seconds} s.`
  },
} satisfies Record<string, Action>

/** Gives a picture to the model and to the card. */
async function present(call: ComputerCall, { picture, hidden }: MaskedPicture, heading: string, caption: string) {
  const { computer, session, meta } = call
  const { sight, helper, apps } = computer
  // If one of the three fails, the action fails before the view is marked as fresh.
  const [url, shot, front] = await Promise.all([modelShotUrl(picture), sight.saveComputerShot(picture), helper.front()])
  meta.shot = shot
  if (!session.paused) session.stale = false // in a pause that began meanwhile, the user is still changing the screen
  const app = front && apps.identify(front)
  // The title in front is told only for an app this session has a grant for; sentences that don't
  // apply are falsy and filtered out below.
  const sentences = [
    heading,
    app && apps.grantFor(session, app) && `In front: ${app.name} — "${ellipsize(front.title, 80)}".`,
    hidden.length > 0 && `Painted over (not allowed): ${hidden.map(written).join('; ')}.`,
  ]
  const look: ContentPart[] = [
    { type: 'text', text: `[Tavrin: ${caption}]` },
    { type: 'image_url', image_url: { url }, _screen: true },
  ]
  return { ok: true, text: sentences.filter(Boolean).join(' '), ...(call.native ? { images: [url] } : { look }) }
}

function written({ name, rect: { x, y, width, height } }: HiddenArea): string {
  return `${name} [${x}, ${y}, ${x + width}, ${y + height}]`
}
