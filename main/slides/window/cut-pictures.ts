import { elementPattern } from '../../../shared/office/write-xml'
import { attributeOf } from '../../../shared/office/xml'
import type { DeckPicture, TemplateCopy } from '../../../shared/slides/elements'
import type { TemplateParts } from '../../../shared/slides/template'
import { sideUp } from '../picture-facts'
import type { SlidesWindow } from './slides-window'

type Copies = Record<string, TemplateCopy>

/**
 * What was cut off a picture on an old slide, such as the rest of a screenshot, is still in its file. The copies refer to
 * new pictures in place of those, which hold only what one saw.
 */
export async function withoutCutOff(
  window: SlidesWindow,
  copies: Copies,
  template: Pick<TemplateParts, 'slides' | 'media'>,
): Promise<{ copies: Copies; pictures: Map<string, DeckPicture> }> {
  const pictures = new Map<string, DeckPicture>()
  const names = new Map<string, string>()
  async function nameOf(part: string, sides: string): Promise<string> {
    const key = part + sides
    const known = names.get(key)
    if (known !== undefined) return known
    const picture = await cutOut(window, template.media[part], sides)
    const name = picture ? `cut:${names.size}` : ''
    if (picture) pictures.set(name, picture)
    names.set(key, name)
    return name
  }
  async function withCut(xml: string, rels: Record<string, string>): Promise<string> {
    let left = xml
    for (const [fill] of xml.matchAll(elementPattern('p:blipFill|a:blipFill'))) {
      const [, id = ''] = /<a:blip\b[^<>]*\sr:embed="([^"]*)"/.exec(fill) ?? []
      const [crop = '', sides = ''] = /<a:srcRect\b([^<>]*?)(?:\/>|><\/a:srcRect>)/.exec(fill) ?? []
      const name = crop && !fill.includes('<a:tile') ? await nameOf(rels[id] ?? '', sides) : ''
      if (!name) continue
      // The SVG that some programs prefer is as large as before, so it goes.
      const plain = fill.replace(crop, '').replace(elementPattern('a:extLst'), '')
      left = left.replace(fill, () => plain.replace(`r:embed="${id}"`, `r:embed="${name}"`))
    }
    return left
  }
  const done: Copies = {}
  for (const [id, copy] of Object.entries(copies)) {
    const { rels = {} } = template.slides.find(({ part }) => part === copy.slide) ?? {}
    done[id] = { ...copy, xml: await withCut(copy.xml, rels), bg: copy.bg && (await withCut(copy.bg, rels)) }
  }
  return { copies: done, pictures }
}

/** None where nothing is cut off, or the picture is none that can be cut. */
async function cutOut(window: SlidesWindow, url = '', sides: string): Promise<DeckPicture | undefined> {
  const [l, t, r, b] = ['l', 't', 'r', 'b'].map(side => (Number(attributeOf(sides, side)) || 0) / 100_000) as Sides
  const [, ext] = /^data:image\/(png|jpeg);/.exec(url) ?? []
  if (!ext || Math.min(l, t, r, b) < 0 || Math.max(l, t, r, b) === 0) return undefined
  const bytes = Buffer.from(url.slice(url.indexOf(',') + 1), 'base64')
  const whole = sideUp(bytes) ? undefined : await window.pictures.decode(bytes)
  if (!whole || whole.empty) return undefined
  const [width, height] = [whole.width * (1 - l - r), whole.height * (1 - t - b)].map(Math.round) as [number, number]
  const seen = whole.crop({ x: Math.round(whole.width * l), y: Math.round(whole.height * t), width, height })
  if (seen.empty) return undefined
  return ext === 'png' ? { data: await seen.png(), ext } : { data: await seen.jpeg(92), ext: 'jpeg' }
}

type Sides = [left: number, top: number, right: number, bottom: number]
