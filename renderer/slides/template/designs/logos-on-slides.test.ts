/*
 * Builds small decks from strings of XML and checks which shapes or pictures logosOn takes for the
 * house's logo. The layouts are read from the deck first, then a single slide is compared with its
 * own layout and with all of them. With one slide there are no others to agree with it, so the
 * evidence has to come from the layouts.
 */
import { expect, test } from 'vitest'
import { type At, block, picture, placeholder, sheet, words, xfrm } from '../../../../shared/office/template.fixture'
import { type SlideElement, usualPage } from '../../../../shared/slides/elements'
import { readLayouts } from '../layouts'
import { design, near, rels } from '../template.fixture'
import { logosOn } from './logos-on-slides'

const logo = ([x, y]: number[], name = 'Owl Trust') => {
  const at: At = [x ?? 0, y ?? 0, 180, 40]
  const shapes = [block([at[0], at[1], 40, 40]), words(name, [at[0] + 50, at[1], 130, 40])]
  // The group's inner frame equals its outer one, so its shapes keep their places on the page
  // unscaled, at 12700 EMU a point.
  const [chOff, chExt] = [`x="${at[0] * 12700}" y="${at[1] * 12700}"`, `cx="${at[2] * 12700}" cy="${at[3] * 12700}"`]
  const frame = xfrm(at, '', `<a:chOff ${chOff}/><a:chExt ${chExt}/>`)
  return `<p:grpSp><p:nvGrpSpPr/><p:grpSpPr>${frame}</p:grpSpPr>${shapes.join('')}</p:grpSp>`
}

test("a drawn logo that people put on a page without their master's stays, on as much of its card as it needs", () => {
  const layouts = { title: [placeholder('ctrTitle')], obj: [placeholder('title')] }
  const all = readLayouts(design('m', layouts, [logo([760, 20])]), { cx: 12192000, cy: 6858000 }, usualPage)
  const logoOn = (layout: number, name?: string, under: SlideElement[] = []) => {
    const card = block([680, 380, 240, 120], 'FFFFFF')
    const xml = sheet('sld', [card, logo([700, 390], name), words('File 12', [700, 460, 100, 20])])
    const own = all[layout]
    return own && logosOn([{ part: 's1', layout: own.part, rels, xml }], under, own, all).flat()
  }
  // The logo begins 10 below the card's top, so the card needs 40 + 2 * 10 = 60 of its 120. Both
  // then move down by 60, which keeps the card's lower edge at 500.
  expect(logoOn(0)).toMatchObject([
    near({ x: 680, y: 440, w: 240, h: 60 }),
    near({ x: 700, y: 450, w: 40 }),
    { t: 'text', paras: [{ runs: [{ text: 'Owl Trust' }] }] },
  ])
  // It may be a customer's, or the layout shows the house's own.
  expect([logoOn(0, 'Barn Ltd'), logoOn(1)]).toEqual([[], []])
  // The same name at the same place already lies beneath the slide.
  expect(logoOn(0, undefined, logoOn(0))).toEqual([])
})

test('a picture on the only slide of a layout is a logo where another layout shows it, too', () => {
  const at: At = [800, 490, 120, 30]
  const layouts = { pic: [placeholder('title')], end: [picture('photo', at)] }
  const all = readLayouts(design('m', layouts), { cx: 12192000, cy: 6858000 }, usualPage)
  const logosWith = (shown: string) => {
    const slide = { part: 's1', layout: 'm/pic', rels, xml: sheet('sld', [picture(shown, at)]) }
    return all[0] ? logosOn([slide], [], all[0], all).length : undefined
  }
  expect([logosWith('photo'), logosWith('other')]).toEqual([1, 0])
})
