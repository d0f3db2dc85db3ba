import { el, elementPattern } from '../../../../shared/office/write-xml'
import { luminance } from '../../../../shared/slides/colors'
import { presetGeometry } from '../slide/geometry'
import { noFill, noOutline } from '../slide/paint'

const drawnShape = elementPattern('p:sp')
const settings = elementPattern('p:spPr')
const place = elementPattern('a:xfrm')
const isBurst = (shape: string) => /<a:prstGeom\s[^<>]*prst="(?:irregularSeal|star)\d/.test(shape)

/** A single "Hooray!" in a starburst is a whim of one slide, and no form of its house. The words there can do without. */
export function withoutBurst<Slide extends { xml: string }>(slides: Slide[]): Slide[] {
  const bursts = slides.flatMap(({ xml }) => (xml.match(drawnShape) ?? []).filter(isBurst))
  const [only = '', ...others] = bursts
  const [, color = 'FFFFFF'] = /<a:rPr\b.*?<a:srgbClr val="(\w{6})"/s.exec(only) ?? []
  // Pale words would be lost on the page.
  if (!only || others.length > 0 || luminance(`#${color}`) > 0.4) return slides
  const atStart = only.replace(/\salgn="ctr"/g, '')
  const bare = atStart.replace(settings, own =>
    el('p:spPr', {}, own.match(place)?.[0], presetGeometry('rect'), noFill, noOutline, el('a:effectLst')),
  )
  return slides.map(slide => ({ ...slide, xml: slide.xml.replace(only, () => bare) }))
}
