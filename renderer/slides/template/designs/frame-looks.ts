import { luminance } from '../../../../shared/slides/colors'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { FrameBox, FrameLooks, TemplateFrame } from '../../../../shared/slides/template-frames'
import { areaOf, bottomOf, liesInside, overlapOf } from '../../layouts/pieces/geometry'
import { forLargeWords, forWords, isStrong } from '../../look/colors-on'
import type { Ground } from '../../look/ground'
import { movedTo } from '../settle/body-room'

/** Those that stand as free and can be read as well as their designer thought. */
export function looksIn(
  { title, body, foot, num, date }: TemplateFrame,
  looks: FrameLooks,
  ground: Ground,
): FrameLooks {
  const asDesigned = (look: PlaceLook | undefined, box: FrameBox | undefined, least: number) => {
    if (!look || !box || box.turn || look.box.turn || box.isFilled || !liesInside(look.box, box, 4)) return undefined
    const { color = '', size } = look.levels[0] ?? {}
    const isAlike = color === box.color || ground.readable(color, look.box, least) > 0.85
    return isAlike && (!box.size || size === box.size) ? look : undefined
  }
  // Over free room, a title may have been given a second line below its own.
  const place = title && { ...title, y: title.y - 0.5 * title.h, h: 1.5 * title.h }
  const own = asDesigned(looks.title, place, forLargeWords)
  const line = looks.subtitle?.box
  const isClear = !!own && !!line && !!body && (bottomOf(line) < body.y + 4 || areaOf(overlapOf(line, body)) === 0)
  return {
    title: own && title && beginningWith(title, own),
    subtitle: isClear ? looks.subtitle : undefined,
    aside: isRead(looks.aside, ground) ? looks.aside : undefined,
    ...feetOn(ground, {
      footer: asDesigned(looks.footer, foot, forLargeWords),
      // Only the spot of the number itself has to be free.
      number:
        num && isSeen(looks.number, ground)
          ? asDesigned(looks.number, { ...num, ...looks.number?.box }, forLargeWords)
          : undefined,
      date: asDesigned(looks.date, date, forLargeWords),
    }),
  }
}

const isRead = (look: PlaceLook | undefined, ground: Ground) =>
  !!look && ground.readable(look.levels[0]?.color ?? '', look.box, forWords) > 0.85

/** Numbers may be pale, but the page can have got another colour than its layout's. */
const isSeen = (look: PlaceLook | undefined, ground: Ground) =>
  !!look && ground.readable(look.levels[0]?.color ?? '', look.box, 2) > 0.5

/** Where a house's people have moved their titles away from their layout's place, the new ones begin with them. */
function beginningWith(title: FrameBox, look: PlaceLook): PlaceLook {
  const startOf = ({ x, w }: FrameBox) => x + { l: 0, c: 0.5, r: 1 }[look.box.align ?? 'l'] * w
  if (Math.abs(startOf(title) - startOf(look.box)) < 4) return look
  const moved = movedTo(look, title)
  return { ...moved, box: { ...moved.box, anchor: title.anchor } }
}

type Feet = Pick<FrameLooks, 'footer' | 'number' | 'date'>

/** Black on a strong colour was left there by a program: what stands at the foot is white on it. */
export function feetOn(ground: Ground, { footer, number, date }: Feet): Feet {
  const inked = (look: PlaceLook | undefined) => {
    const isBlack = luminance(look?.levels[0]?.color ?? '#000000') < 0.02
    return look && !look.plate && isBlack && isStrong(ground.main(look.box)) ? inColor('#FFFFFF', look) : look
  }
  return { footer: inked(footer), number: inked(number), date: inked(date) }
}

/** Without those that a slide's own photograph lies under, where their layout has a plain page. */
export function feetBeside(drawn: Ground, layout: Ground, { footer, number, date }: Feet): Feet {
  const seen = (look: PlaceLook | undefined) => {
    const { w = 0 } = (look && drawn.changesFrom(layout, look.box)) ?? {}
    return look && (w < 0.5 * look.box.w || isRead(look, drawn)) ? look : undefined
  }
  return { footer: seen(footer), number: seen(number), date: seen(date) }
}

export function inColor(color: string, look: PlaceLook): PlaceLook {
  return { ...look, levels: look.levels.map(level => ({ ...level, color })), own: { ...look.own, color } }
}
