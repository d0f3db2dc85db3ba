import type { Box, TextElement } from '../../../../shared/slides/elements'
import { paragraphShape } from '../../../../shared/slides/paragraphs'
import type { FieldFit, PlaceLook } from '../../../../shared/slides/template-designs'
import { wordsBox } from '../../look/looked'
import type { LayoutContext } from '../context'
import { areaOf, bottomOf, liesInside, limited, middleAcross, overlapOf, rightOf } from '../pieces/geometry'
import { placeWords } from './placed-words'

/** What old words took of their box, where that was made for them. */
const full = 0.55

/**
 * On a finished slide, people drew boxes around their words. One line in a box for three would look as if the others were
 * lost, and a longer title would touch the sides of its own: these boxes are made anew, and a message that is shorter now
 * stands as near to what is above it as the old one did.
 */
export function inSnugFields(texts: Map<PlaceLook, TextElement>, context: LayoutContext) {
  const { m, theme } = context
  const seen = new Map([...texts].map(([look, text]) => [look, wordsBox(text, m, theme)]))
  const old = new Map([...texts.keys()].map(look => [look, wordsBox(asOnSlide(look, context), m, theme)]))
  const own = new Map(
    [...texts].map(([look, text]) => {
      const [was, now] = [old.get(look), seen.get(look)]
      if (!was || !now) return [look, undefined]
      return [look, look.field?.isKey ? keyFit(look, text, now, seen) : fieldFit(look, text, was, now, context)]
    }),
  )
  const fits = new Map(
    [...own.keys()].flatMap((look): [PlaceLook, FieldFit][] => {
      const fit = asHighAsBeside(look, own)
      if (!fit) return []
      const top = (look.field?.box.y ?? 0) + fit.down
      return [[look, fit.taller < 0 ? { ...fit, up: holeAbove(look, top, seen, old, context) } : fit]]
    }),
  )
  const moved = [...texts].map(([look, text]): [PlaceLook, TextElement] => {
    const { wordsAcross = 0, up = 0 } = fits.get(look) ?? {}
    return [look, wordsAcross || up ? { ...text, x: text.x + wordsAcross, y: text.y - up } : text]
  })
  return { texts: new Map(moved), fits }
}

/** Boxes of one height beside each other keep one: that of the fullest. */
function asHighAsBeside(look: PlaceLook, fits: Map<PlaceLook, FieldFit | undefined>): FieldFit | undefined {
  const fit = fits.get(look)
  const box = look.field?.box
  if (!fit || !box || fit.taller >= 0) return fit
  const beside = [...fits].filter(([{ field }]) => {
    const other = field?.box
    const isLevel = !!other && Math.abs(other.y - box.y) < 3 && Math.abs(other.h - box.h) < 3
    return isLevel && overlapOf(other, box).w === 0
  })
  const taller = Math.max(fit.taller, ...beside.map(([, other]) => Math.min(0, other?.taller ?? 0)))
  const isSame = Math.abs(taller) < 1 && Math.abs(fit.wider) < 1
  return isSame ? undefined : { ...fit, taller, down: (fit.down * taller) / fit.taller }
}

function asOnSlide(look: PlaceLook, context: LayoutContext): TextElement {
  const lines = look.sample.split('\n').filter(line => line.trim())
  return placeWords(lines.length > 1 ? { bullets: lines } : { text: look.sample }, look, context).at(0)
}

function fieldFit(
  { field, sample, kind, box: inner }: PlaceLook,
  text: TextElement,
  was: Box,
  now: Box,
  { page, theme }: LayoutContext,
): FieldFit | undefined {
  if (!field || (inner.turn && !liesAslant(inner.turn)) || !sample) return undefined
  const { box, isAlone, isStrip } = field
  const { size, line, valign } = text
  if (isStrip) {
    const end = rightOf(now) + limited(rightOf(box) - rightOf(was), 0.5 * size, 1.2 * size)
    const wider = Math.min(end, page.w - 24) - rightOf(box)
    return wider < 1 ? undefined : { across: 0, wider, taller: 0, down: 0, wordsAcross: 0, up: 0 }
  }
  const isCentred = paragraphShape(text.paras[0] ?? { runs: [] }, text, theme).align === 'c'
  const canGrow = isAlone && isCentred
  // Short titles have the box of all others.
  const isShort = kind !== 'title' && was.h > full * box.h && was.h - now.h > Math.min(0.4 * was.h, 4 * line)
  const isLong = canGrow && now.h > 1.5 * was.h && now.h + 0.4 * size > box.h
  const air =
    valign === 'middle'
      ? limited(box.h - was.h, 0.6 * size, 1.2 * size)
      : 2 * Math.max(0, (inner.turn ? inner : now).y - box.y)
  const taller = isShort || isLong ? now.h + air - box.h : 0
  // As far from its sides as the old words, or as one would set them.
  const inset = Math.max(0, box.w - inner.w) / 2
  const usual = isCentred ? limited((box.w - was.w) / 2, 0.4 * size, 0.8 * size) : now.x - box.x
  const side = Math.max(usual, inset) + 0.02 * now.w
  const missing = now.w + 2 * side - box.w
  const isLine = was.h < 1.5 * line && now.h < 1.5 * line
  // A bar that runs from margin to margin does so under any words.
  const isBar = box.w > 0.8 * page.w
  const isTooWide = kind !== 'title' && isAlone && isLine && !isBar && was.w > 0.7 * box.w && now.w < 0.75 * was.w
  const most = isBar ? 0 : 2 * Math.min(box.x, page.w - rightOf(box)) - 24
  const wider = isTooWide ? missing : canGrow ? limited(missing, 0, Math.max(0, most)) : 0
  if (Math.abs(wider) < 1 && Math.abs(taller) < 1) return undefined
  // What stands in the middle of the page stays there.
  const keepsMiddle = isCentred || Math.abs(middleAcross(box) - middleAcross(page)) < 0.05 * page.w
  const across = keepsMiddle ? -wider / 2 : 0
  const down = valign === 'middle' ? -taller / 2 : 0
  return { across, wider, taller, down, wordsAcross: isCentred ? 0 : across, up: 0 }
}

/** Where a drawing's key says less than the old one, it ends after its last words. */
function keyFit(
  { field }: PlaceLook,
  { size }: TextElement,
  now: Box,
  seen: Map<PlaceLook, Box>,
): FieldFit | undefined {
  if (!field) return undefined
  const isLast = [...seen].every(([look, { x }]) => look.field?.box !== field.box || x <= now.x)
  const wider = rightOf(now) + 1.2 * size - rightOf(field.box)
  return isLast && wider < -size ? { across: 0, wider, taller: 0, down: 0, wordsAcross: 0, up: 0 } : undefined
}

/** As a paper does that somebody put there. */
const liesAslant = (turn: number) => Math.min(turn, 360 - turn) < 3

/** How much further a box that ends its slide is from what stands above it than it was. */
function holeAbove(
  look: PlaceLook,
  top: number,
  seen: Map<PlaceLook, Box>,
  old: Map<PlaceLook, Box>,
  { design, page }: LayoutContext,
): number {
  const box = look.field?.box
  if (!box) return 0
  const isAcross = (one: Box) => overlapOf({ ...one, y: box.y, h: box.h }, box).w > 0
  const drawn = [...(design?.behind ?? []), ...(design?.frame.under ?? [])].flatMap(one =>
    'y' in one && areaOf(one) < 0.5 * areaOf(page) && !liesInside(box, one, 2) && !liesInside(one, box, 2) ? [one] : [],
  )
  const others = [...seen.keys()].filter(one => one !== look)
  const isBelow = (one: Box) => isAcross(one) && one.y > box.y && one.y < 0.9 * page.h
  if ([...drawn, ...others.flatMap(one => seen.get(one) ?? [])].some(isBelow)) return 0
  const endOf = (boxes: Map<PlaceLook, Box>) =>
    Math.max(
      0,
      ...[...drawn, ...others.flatMap(one => boxes.get(one) ?? [])]
        .filter(isAcross)
        .map(bottomOf)
        .filter(end => end <= top + 2),
    )
  const usual = limited(box.y - endOf(old), 20, 40)
  return Math.max(0, top - endOf(seen) - usual)
}
