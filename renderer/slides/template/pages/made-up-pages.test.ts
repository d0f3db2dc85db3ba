/*
 * Checks which page new content gets when a template's slides offer several. Most tests build
 * whole templates, in which one slide or layout differs from the rest, and look at the content
 * frame that framesOf picks. One calls speaksAgainst directly on a painted ground, to try single
 * bands against a title.
 */
import { expect, test } from 'vitest'
import { background, block, placeholder, words } from '../../../../shared/office/template.fixture'
import type { Box } from '../../../../shared/slides/elements'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import { design, framesOf, paint, places } from '../template.fixture'
import { speaksAgainst } from './made-up-pages'

/** As programs write it that give each slide a master and a layout of its own. */
function ownPage(name: string, drawn: string) {
  // The drawing goes on the master, and the text styles are cut from it. The s flag lets the
  // pattern run across line breaks.
  const page = design(name, { obj: places }, [drawn])
  page.master.xml = page.master.xml.replace(/<p:txStyles>.*<\/p:txStyles>/s, '')
  return page
}

const foot = block([0, 360, 960, 180], '226688')

test.each([
  ['of another colour than most have', block([0, 0, 960, 540], 'F2C02C')],
  ['with a band down one side, which waits for an upright title or a picture', block([860, 0, 100, 540], '226688')],
  ['with a bar whose edge would run through a usual title', block([0, 10, 200, 40], '226688')],
])('new content stands on a usual page, and not on the roomier one %s', async (_, drawn) => {
  const others = ['a', 'b', 'c'].map(name => ownPage(name, foot))
  // The odd page is used once and stands neither first nor last, since the outer slides are read
  // differently.
  const slides = ['a', 'odd', 'a', 'b', 'c'].map(name => ({
    shapes: [words(`Owls ${name}`, [40, 20, 880, 60], 28), words('By night. '.repeat(9), [80, 120, 600, 60])],
    layout: `${name}/obj`,
  }))
  // The odd design is the template's main one, so coming first must not be enough to be chosen.
  // The three others look alike, and any of them will do.
  const { content } = await framesOf(ownPage('odd', drawn), slides, others)
  expect(content.part).toMatch(/^[abc]\//)
})

test('a page isn’t for usual content where a title runs over an edge, or its band takes nearly half of the page', async () => {
  const title = { x: 40, y: 20, w: 880, h: 60, align: 'l' as const }
  // The band is only in the painted ground, not in the frame. The body ends at 500 wherever it
  // starts.
  const isAgainst = async (band: Box, own: FrameBox, bodyTop = 110) => {
    const ground = await paint([{ t: 'rect', ...band, fill: '#226688' }])
    const frame = { part: 'm/obj', name: '', role: 'content' as const, title: own, under: [] }
    return speaksAgainst({ title: own, body: { x: 40, y: bodyTop, w: 880, h: 500 - bodyTop }, frame, ground }) > 0
  }
  const short = { x: 0, y: 0, w: 440, h: 90 }
  // The band ends at 440, inside the title's box from 40 to 920. Words set from the left may end
  // before that edge, but centred ones stand around 480 and run over it. At a width of 960 there
  // is no edge to cross.
  expect(await isAgainst(short, title)).toBe(false)
  expect(await isAgainst(short, { ...title, align: 'c' })).toBe(true)
  expect(await isAgainst({ ...short, w: 960 }, { ...title, align: 'c' })).toBe(false)
  // The body starts at 260, clear of the band, so what counts against the page is the band's
  // height: 240 of 540, about 44 percent.
  expect(await isAgainst({ x: 0, y: 0, w: 960, h: 240 }, title, 260)).toBe(true)
})

test('the one finished slide with another paper is for something of its own, as a quote, and not for new content', async () => {
  const titled = (text: string) => placeholder('title', [40, 20, 880, 60], text)
  const cards = [0, 1, 2].flatMap(i => {
    const [x, y, w] = [40 + 300 * i, 140, 280]
    return [block([x, y, w, 260], 'E8ECEE'), words(`Owl ${i}`, [x, y + 20, w, 40], 24)]
  })
  const white = ['a', 'b', 'c', 'd'].map(name => ({ shapes: [titled(`Owls ${name}`), ...cards] }))
  const said = {
    bg: background('F2C02C'),
    shapes: [
      titled('“We sleep by day.”'),
      block([860, 180, 20, 360], 'E8ECEE'),
      words('An owl', [40, 380, 400, 60], 20),
    ],
  }
  // All nine slides share one layout, so the yellow paper can only come from the slide in the
  // middle.
  const slides = [...white, said, ...white].map(slide => ({ ...slide, layout: 'm/titleOnly' }))
  const { content, roomier = [] } = await framesOf(
    design('m', { titleOnly: [placeholder('title')], obj: places }),
    slides,
  )
  // The roomier frames are checked too, as the yellow page must not come back as an alternative.
  const papers = [content, ...roomier].map(frame => JSON.stringify(frame?.under ?? []))
  expect(papers.filter(paper => paper.includes('#F2C02C'))).toEqual([])
})

test('of pages that are as good as each other, new content has the paper of most', async () => {
  const slide = (bg: string) => ({
    bg: background(bg),
    shapes: [words('Owls', [40, 20, 880, 60], 28), block([40, 140, 400, 260], '226688')],
  })
  // The bluish paper comes first but is on two slides of six, against four white ones, so order
  // and number point to different pages.
  const slides = ['EEEEFF', 'FFFFFF', 'FFFFFF', 'EEEEFF', 'FFFFFF', 'FFFFFF'].map(slide)
  const { content } = await framesOf(design('m', { obj: places }), slides)
  expect(JSON.stringify(content.under)).not.toContain('#EEEEFF')
})
