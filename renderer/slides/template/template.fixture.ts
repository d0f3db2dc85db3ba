import { expect } from 'vitest'
import { fill, placeholder, sheet, themeXml } from '../../../shared/office/template.fixture'
import { channelsOf } from '../../../shared/slides/colors'
import { type Box, type SlideElement, usualPage } from '../../../shared/slides/elements'
import type { TemplateDesign } from '../../../shared/slides/template'
import { Ground } from '../look/ground'
import { readTemplateFrames } from './frames'

export const styles = `<p:clrMap bg1="lt1" tx1="dk1"/><p:txStyles>
  <p:titleStyle><a:lvl1pPr algn="ctr"><a:defRPr sz="4000" b="1"/></a:lvl1pPr></p:titleStyle>
  <p:bodyStyle><a:lvl1pPr><a:defRPr sz="2000">${fill('333333')}</a:defRPr></a:lvl1pPr></p:bodyStyle>
</p:txStyles>`

export const places = [placeholder('title', [40, 20, 880, 60]), placeholder('body', [40, 100, 880, 380])]
export const rels = { photo: 'photo.png', other: 'other.png', old: 'old.emf' }

/** Layouts are named after their type. */
export function design(
  part: string,
  layouts: Record<string, string[]>,
  decorations: string[] = [],
  bg = '',
): TemplateDesign {
  return {
    theme: themeXml,
    master: { part, rels, xml: sheet('sldMaster', [...places, ...decorations], { after: styles, bg }) },
    layouts: Object.entries(layouts).map(([type, shapes]) => ({
      part: `${part}/${type}`,
      rels,
      xml: sheet('sldLayout', shapes, { attributes: `type="${type}" showMasterSp="${type === 'title' ? 0 : 1}"` }),
    })),
  }
}

export const plain = { obj: [placeholder('title'), placeholder('body')] }

/** This DOM draws nothing, so boxes are painted here as they lie on each other. Pictures are grey. */
export async function paint(under: SlideElement[]): Promise<Ground> {
  const key = JSON.stringify(under)
  const known = painted.get(key)
  if (known) return known
  const rgba = new Uint8ClampedArray(240 * 135 * 4).fill(255)
  const fill = ({ x, y, w, h }: Box, color: string) => {
    for (let row = Math.ceil(y / 4); row < Math.min(135, (y + h) / 4); row++)
      for (let column = Math.ceil(x / 4); column < Math.min(240, (x + w) / 4); column++)
        rgba.set(channelsOf(color), 4 * (240 * row + column))
  }
  for (const one of under)
    if (one.t === 'rect' || one.t === 'image') fill(one, (one.t === 'rect' && one.fill) || '#808080')
  const ground = new Ground(usualPage, rgba)
  painted.set(key, ground)
  return ground
}
const painted = new Map<string, Ground>()

export function framesOf(
  first: TemplateDesign,
  slides: { shapes: string[]; bg?: string; layout?: string; attributes?: string }[] = [],
  others: TemplateDesign[] = [],
) {
  const parts = {
    ...first,
    others,
    size: { cx: 12192000, cy: 6858000 },
    media: { 'photo.png': 'data:image/png;base64,AA==' },
    slides: slides.map(({ shapes, bg, layout = 'm/obj', attributes }, i) => ({
      part: `slide${i + 1}`,
      layout,
      rels,
      xml: sheet('sld', shapes, { bg, attributes }),
    })),
  }
  return readTemplateFrames(parts, usualPage, paint)
}

export const near = (numbers: Record<string, number>) =>
  Object.fromEntries(Object.entries(numbers).map(([name, value]) => [name, expect.closeTo(value)]))
