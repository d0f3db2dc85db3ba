import type { FrameBox, TemplateFrame } from '../../../../shared/slides/template-frames'
import type { Ground } from '../../look/ground'
import type { DrawGround } from '../../look/ground-painter'
import { contentCandidates, suitability, titleLeft } from '../content-candidates'
import { layoutFrame } from '../layout-roles'
import { isGeneric } from '../old-slides/sort-examples'
import { paletteOf } from '../palette'
import { settle } from '../settle/settle'
import type { House } from './house'
import { isOnOtherPaper, isOnRarerTint, isOnSamePaper, speaksAgainst } from './made-up-pages'
import { isOutOfColumn } from './title-columns'

/** The frame for most slides, and others for content whose room has another shape. */
export async function chooseUsualPage(
  { layouts, layoutOf, examples }: House,
  draw: DrawGround,
): Promise<{ usual: TemplateFrame; roomier: TemplateFrame[] }> {
  const seen = await Promise.all(
    contentCandidates(layouts, examples).map(async ({ frame, inLine = frame, bonus }) => {
      const ready = await settle(frame, paletteOf(layoutOf(frame.part)), draw)
      const ground = await draw(frame.under)
      const suits = suitability(ready, ground) * titleLeft(frame, ready, ground)
      const isFit = bonus >= 0 && suits >= 0.6 && isCalm(ready.body, ground)
      return { frame: inLine, body: ready.body, title: ready.title, score: bonus + suits, isFit, ground }
    }),
  )
  const isOther = isOnOtherPaper(seen)
  const isRarer = isOnRarerTint(seen)
  const isAside = isOutOfColumn(seen)
  const settled = seen.map(page => {
    const isMadeUp = isGeneric(layoutOf(page.frame.part))
    const paper = isOther(page) ? (isMadeUp ? 0.25 : 0.4) : isRarer(page) ? 0.1 : 0
    const against = paper + (isAside(page) ? 0.3 : 0) + (isMadeUp ? speaksAgainst(page) : 0)
    return { ...page, score: page.score - against }
  })
  const ranked = settled.toSorted((a, b) => b.score - a.score)
  // Words on a photograph, or in little room, are only for templates that have nothing else.
  const best = ranked.find(({ isFit, score }) => isFit && score > (ranked[0]?.score ?? 0) - 0.15) ?? ranked[0]
  const usual = best?.frame ?? layoutFrame(layoutOf(''), 'content')
  // Where a template's slides carry its look, its bare layouts would stand out.
  const sizeOf = ({ title }: TemplateFrame) => title?.size ?? 28
  const isAlike = (frame: TemplateFrame) =>
    layoutOf(frame.part).master === layoutOf(usual.part).master &&
    !!frame.copy?.xml === !!usual.copy?.xml &&
    sizeOf(frame) < 1.5 * sizeOf(usual)
  // On another paper it would look like a page of another kind, such as that for what somebody said.
  const fit = ranked.filter(page => page.isFit && isAlike(page.frame) && (!best || isOnSamePaper(page, best)))
  return { usual, roomier: withOtherRoom([...(best ? [best] : []), ...fit]) }
}

/** No photograph shows through the words. */
function isCalm(body: FrameBox | undefined, ground: Ground): boolean {
  return !!body && ground.readable(ground.main(body), body, 1.3) < 0.05
}

/** Those after the first that have clearly more room than all before them, one way or the other. */
function withOtherRoom(ranked: { frame: TemplateFrame; body?: FrameBox }[]): TemplateFrame[] {
  const [first, ...rest] = ranked.flatMap(({ frame, body }) => (body ? [{ frame, body }] : []))
  if (!first) return []
  const chosen = [first]
  for (const one of rest) {
    // What stands further to the right than all else looks like an oversight.
    const isInLine = one.body.x < first.body.x + 24
    if (isInLine && chosen.every(({ body }) => one.body.w > 1.15 * body.w || one.body.h > 1.15 * body.h))
      chosen.push(one)
  }
  return chosen.slice(1, 4).map(({ frame }) => frame)
}
