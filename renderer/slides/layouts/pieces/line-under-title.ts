import type { SlideSpec } from '../../../../shared/slides/deck'
import type { SlideElement } from '../../../../shared/slides/elements'
import type { PlaceLook, TemplateFrame } from '../../../../shared/slides/template'
import type { LayoutContext } from '../context'
import { placeWords } from '../design/placed-words'
import { bottomOf } from './geometry'
import { type Layer, layers } from './shapes'

/** Content begins below a line that the house's slides have in a box of their own. Without one, it has that room, too. */
export function clearOfLine<Frame extends TemplateFrame | undefined>(frame: Frame, { subtitle, layout }: SlideSpec) {
  const line = frame?.looks?.subtitle
  if (!frame?.body || !line?.isLoose) return frame
  if (!subtitle || layout === 'design') return { ...frame, looks: { ...frame.looks, subtitle: undefined } }
  const { body, points } = frame
  const top = bottomOf(line.outer) + gap
  const down = Math.max(0, top - body.y)
  const pointsDown = points ? Math.max(0, top - points.box.y) : 0
  return {
    ...frame,
    body: { ...body, y: body.y + down, h: body.h - down },
    points: points && pointsDown ? lowered(points, pointsDown) : points,
  }
}

const gap = 16

function lowered(look: PlaceLook, down: number): PlaceLook {
  const { box, outer } = look
  return {
    ...look,
    isShared: true,
    box: { ...box, y: box.y + down, h: box.h - down },
    outer: { ...outer, y: outer.y + down, h: outer.h - down },
  }
}

/** Undefined where the title needs the place. */
export function lineUnderTitle(text: string, look: PlaceLook, els: SlideElement[], context: LayoutContext): Layer {
  const title = els.find(({ name, t }) => name === 'Title' && t === 'text')
  if (title?.t !== 'text') return undefined
  if (!look.isLoose) return title.inherits && { ...placeWords({ text }, look, context).at(0), name: 'Subtitle' }
  if (bottomOf(title) > look.outer.y + 8) return undefined
  const words = placeWords({ text }, look, context)
  if (words.isTooSmall) context.warn(`"${text}" is too long for the line under the title — shorten it`)
  return layers(look.plate && { ...look.plate }, words.at(words.step))
}
