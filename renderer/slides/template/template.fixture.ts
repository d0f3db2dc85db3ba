import { expect } from 'vitest'
import { fill, placeholder, sheet, themeXml } from '../../../shared/office/template.fixture'
import type { TemplateDesign } from '../../../shared/slides/template'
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

export const framesOf = (...parts: Parameters<typeof partsOf>) => readTemplateFrames(partsOf(...parts))

export function partsOf(
  first: TemplateDesign,
  slides: { shapes: string[]; bg?: string; layout?: string; attributes?: string; after?: string }[] = [],
  others: TemplateDesign[] = [],
) {
  return {
    ...first,
    others,
    size: { cx: 12192000, cy: 6858000 },
    media: { 'photo.png': 'data:image/png;base64,AA==' },
    slides: slides.map(({ shapes, bg, layout = 'm/obj', attributes, after }, i) => ({
      part: `slide${i + 1}`,
      layout,
      rels: { ...rels, portrait: 'portrait.png' },
      xml: sheet('sld', shapes, { bg, attributes, after }),
    })),
  }
}

export const near = (numbers: Record<string, number>) =>
  Object.fromEntries(Object.entries(numbers).map(([name, value]) => [name, expect.closeTo(value)]))
