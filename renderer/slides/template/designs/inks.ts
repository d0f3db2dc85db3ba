// The colours in which words can be read on a design, from among the house's own.
import { chroma, luminance, mixColor } from '../../../../shared/slides/colors'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { FrameLooks, TemplateGround, TitleStyle } from '../../../../shared/slides/template-frames'
import { areaOf, overlapOf, seenBox } from '../../layouts/pieces/geometry'
import { asWritten, clearest, deepened, forLargeWords, forWords, type Palette } from '../../look/colors-on'
import type { Ground } from '../../look/ground'
import { inStyle } from '../old-slides/words/typefaces'
import { given } from '../palette'
import { inColor } from './frame-looks'

/** The layout's colour for words was for another ground than that of the template's slides. */
export function inkedOn(
  { title, text }: TemplateGround,
  look: PlaceLook,
  ground: Ground,
  { texts }: Palette,
): PlaceLook {
  if (isOnPlate(look)) return look
  const usual = look.levels[0]?.color ?? texts[0]
  const isClear = (color: string) => ground.readable(color, look.box, forLargeWords) > 0.85
  const colors = given(look.kind === 'title' ? title : text, usual)
  const color = colors.find(isClear) ?? clearest([...colors, ...texts], ground, look.box, forLargeWords)
  return color === usual ? look : inColor(color, look)
}

/** A colour for the page would be lost on a place that is filled itself. */
const isOnPlate = ({ plate }: PlaceLook) => !!plate && isPainted(plate)

/** Where all slides write in another colour than their layout, so do new ones. */
export function inkedLike(ink: string | undefined, look: PlaceLook, ground: Ground): PlaceLook {
  return ink && !isOnPlate(look) && ground.readable(ink, look.box, forWords) > 0.85 ? inColor(ink, look) : look
}

/** The title as people write it by hand on nearly all slides. */
export function withTitleLike(titles: TitleStyle | undefined, looks: FrameLooks, ground: Ground): FrameLooks {
  return looks.title ? { ...looks, title: inkedLike(titles?.color, inStyle(looks.title, titles), ground) } : looks
}

/** Nobody could read the old words there, either. The new ones are in another of the house's colours, or a clearer tone. */
export function inkedToBeRead(look: PlaceLook, ground: Ground, { texts, titles = [] }: Palette): PlaceLook {
  const { color: own, size = 0 } = look.levels[0] ?? {}
  const box = seenBox(look.box)
  const main = ground.main(box)
  const color = own && look.alpha !== undefined ? mixColor(own, main, look.alpha) : own
  // A letter as high as half the page is an ornament behind the words.
  if (!color || look.highlight || size > 0.4 * ground.page.h) return look
  if (ground.readable(color, box, 1.5) < 0.5) {
    const isTitle = look.kind === 'title'
    return inColor(clearest([...(isTitle ? titles : []), ...texts], ground, box, forWords), look)
  }
  // White on a house's orange is as it has to be, and orange on white as the house wants it, unlike a pale grey.
  const least = size >= 24 ? 2.2 : chroma(color) > 100 ? asWritten : forLargeWords
  const isFaint = luminance(color) < 0.9 && ground.readable(color, box, least) < 0.5
  if (!isFaint) return color === own ? look : inColor(color, look)
  return inColor(deepened(color, luminance(main) > 0.4 ? '#000000' : '#FFFFFF', main, forWords), look)
}

/** Dark letters are lost where a photograph changes from one to the next. */
export function fadedUnder(look: PlaceLook, ground: Ground, behind: SlideElement[]): PlaceLook {
  const { kind, highlight, levels } = look
  const { anchor, h } = look.box
  const box = seenBox(look.box)
  // A plate over the picture is what they stand on, though their place may be higher.
  const written = seenBox(anchor === 'top' ? { ...look.box, h: h / 2 } : look.box)
  const under = behind.findLast(one => isPainted(one) && areaOf(overlapOf(written, one)) > 0.9 * areaOf(written))
  const { color } = levels[0] ?? {}
  if (!['title', 'text', 'content'].includes(kind) || highlight || under?.t !== 'image' || !color) return look
  const main = ground.main(box)
  const isBusy = ground.readable(main, box, 1.4) > 0.15
  const isLost = luminance(color) < 0.15 && isBusy && ground.readable(color, box, 5) < 0.8
  return isLost ? { ...look, fade: mixColor(main, '#FFFFFF', 0.2) } : look
}

function isPainted(one: SlideElement): one is Extract<SlideElement, Box> {
  if (one.t === 'draw') return /fill="(?:#|url)/.test(one.code)
  if (one.t === 'image') return true
  return (one.t === 'rect' || one.t === 'ellipse' || one.t === 'path') && !!(one.fill || one.grad)
}
