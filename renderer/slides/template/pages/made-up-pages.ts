import { colorDistance } from '../../../../shared/slides/colors'
import type { Box } from '../../../../shared/slides/elements'
import type { FrameBox, TemplateFrame } from '../../../../shared/slides/template-frames'
import { middleAcross, middleDown } from '../../layouts/pieces/geometry'
import type { Ground } from '../../look/ground'

interface SeenPage {
  frame: TemplateFrame
  title?: FrameBox
  body?: Box
  ground: Ground
}

/** Most finished slides have the house's usual paper: one with another is for something of its own, as a quote. */
export function isOnOtherPaper(pages: SeenPage[]): (page: SeenPage) => boolean {
  const papers = papersOf(pages)
  const likeOf = (paper: string) => papers.filter(other => isAlike(other, paper)).length
  const [usual] = papers.toSorted((one, other) => likeOf(other) - likeOf(one))
  const isUsual = !!usual && likeOf(usual) >= Math.max(3, 0.5 * papers.length)
  return ({ ground }) => isUsual && !isAlike(paperOf(ground), usual)
}

/** Of white pages and pale ones, most charts, tables and points stand on those that the house has more of. */
export function isOnRarerTint(pages: SeenPage[]): (page: SeenPage) => boolean {
  const papers = papersOf(pages)
  const countOf = (paper: string) => papers.filter(other => colorDistance(other, paper) < 6).length
  return ({ ground }) => {
    const own = paperOf(ground)
    return papers.some(other => isAlike(other, own) && countOf(other) >= Math.max(3, 1.5 * countOf(own)))
  }
}

/** One of each finished slide. */
function papersOf(pages: SeenPage[]): string[] {
  // As the slide itself shows it comes first, and then its bare layout.
  const shown = pages.flatMap(({ frame, ground }) => (frame.copy ? [[frame.copy.slide, ground] as const] : []))
  return [...new Map(shown.toReversed()).values()].map(paperOf)
}

/**
 * Where a program made up the layouts, each finished slide has its own, and how often one is used tells nothing. What a
 * page is for shows in its look, too: a band down one side waits for something.
 */
export function speaksAgainst({ title, body, frame, ground }: SeenPage): number {
  const signs = [
    body && hasSideBand(body, ground),
    title && isOffPlace(title, frame.title, ground),
    title && body && isHeadLarge(title, body, ground.page),
  ]
  return 0.15 * signs.filter(Boolean).length
}

const paperOf = (ground: Ground) => ground.main(ground.page)

export function isOnSamePaper(one: Pick<SeenPage, 'ground'>, other: Pick<SeenPage, 'ground'>): boolean {
  return isAlike(paperOf(one.ground), paperOf(other.ground))
}

const isAlike = (one: string, other: string) => colorDistance(one, other) < 60

/** From top to bottom at one side only: at both, it would be a frame around the page. */
function hasSideBand(body: Box, ground: Ground): boolean {
  const { page } = ground
  const w = 0.08 * page.w
  const isBand = (x: number) => {
    const strip = { x, y: 0, w, h: page.h }
    return ground.evenness(strip) > 0.97 && !isAlike(ground.main(strip), ground.main(body))
  }
  return isBand(0) !== isBand(page.w - w)
}

/** Over little content stands a band or a photograph that takes nearly half of the page. */
const isHeadLarge = (title: Box, body: Box, page: Box) => title.y < body.y && body.y > 0.43 * page.h

/** What is drawn for a title has no room for a usual one, or its edge runs through the words. */
function isOffPlace(title: FrameBox, own: FrameBox | undefined, ground: Ground): boolean {
  if (title.turn || !own) return false
  // Words in the middle may run over an edge at either end.
  const [share, usual] = { l: [0, 240], c: [0.5, 400], r: [1, 240] }[title.align ?? 'l'] as [number, number]
  const w = Math.min(title.w, usual)
  const line = { x: title.x + share * (title.w - w), y: middleDown(title) - 14, w, h: 28 }
  return middleAcross(title) > middleAcross(own) + 24 || ground.evenness(line) < 0.8
}
