/*
 * Checks what becomes of a title band on pages that have no title there. Frames for sections and
 * sentences are compared with the content frame of the same template, which has to keep its band
 * and its colours. Both the drawn elements and the XML for the file are looked at.
 */
import { expect, test } from 'vitest'
import { block, fill, picture, placeholder, words } from '../../../../shared/office/template.fixture'
import type { SlideElement } from '../../../../shared/slides/elements'
import { design, framesOf, plain } from '../template.fixture'

const section = { secHead: [placeholder('title', [40, 220, 880, 100])] }

test('a band for titles that bears the logo fills the page where a section or a sentence stands without one', async () => {
  // The second strip is only 4 high and lies along the band's edge, so it goes together with the
  // band.
  const band = [block([0, 0, 960, 90], 'AA0001'), block([0, 90, 960, 4], 'AA0002')]
  const logo = picture('photo', [880, 20, 30, 40])
  // Long enough to count as a line of the band, but far below it, so it stays.
  const foot = block([40, 500, 880, 2], 'AA0003')
  const grey = `<a:lstStyle><a:lvl1pPr><a:defRPr sz="1000">${fill('7E7E7E')}</a:defRPr></a:lvl1pPr></a:lstStyle><a:p>`
  const number = placeholder('sldNum', [880, 510, 40, 20]).replace('<a:p>', grey)
  const frames = await framesOf(design('m', { obj: [...plain.obj, number], ...section }, [...band, logo, foot]))
  const drawn = [{ w: 960, h: 540, fill: '#AA0001' }, { src: 'tpl:photo.png' }, { fill: '#AA0003' }]
  expect([frames.section?.under, frames.sentence?.under]).toMatchObject([drawn, drawn])
  expect(frames.sentence?.copy).toMatchObject({ bg: expect.stringContaining('AA0001'), instead: [{}, {}] })
  expect([frames.sentence?.colors?.text, frames.content.under.length]).toEqual(['#FFFFFF', 4])
  expect([frames.sentence?.num?.color, frames.content.num?.color]).toEqual(['#FFFFFF', '#7E7E7E'])

  // A rule 2 high can't lie under most of a title, so it is no band: it goes from the section,
  // only the logo stays, and with no colour to fill the page there is no frame for sentences.
  const ruled = await framesOf(design('m', { ...plain, ...section }, [block([40, 86, 880, 2], 'AA0001'), logo]))
  expect([ruled.section?.under.length, ruled.sentence]).toEqual([1, undefined])
})

test("a slogan at the page's foot is written in white where the dark colour of its band fills the page", async () => {
  // The replacement needs exactly this tag: if the fixture wrote it otherwise, the slogan would
  // silently keep its colour.
  const slogan = words('Since 1904', [40, 510, 200, 16], 10).replace(
    '<a:rPr sz="1000"/>',
    `<a:rPr sz="1000">${fill('3A424A')}</a:rPr>`,
  )
  const band = block([0, 0, 960, 90], '3A424A')
  const { sentence, content } = await framesOf(design('m', plain, [band, picture('photo', [880, 20, 30, 40]), slogan]))
  const inkOf = (under: SlideElement[] = []) =>
    under.flatMap(one =>
      one.t === 'text' ? one.paras.flatMap(({ runs }) => runs.map(run => run.color ?? one.color)) : [],
    )
  expect([inkOf(content.under), inkOf(sentence?.under)]).toEqual([['#3A424A'], ['#FFFFFF']])
  // The elements checked above are only the drawn side; the node copied into the file has to be
  // white as well.
  expect(sentence?.copy?.instead?.at(-1)?.xml).toMatch(/srgbClr val="FFFFFF"/)
})
