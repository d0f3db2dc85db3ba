import type { SentLook } from '../../chat'
import { ownPages } from '../pptx'
import type { SlidesContext } from '../tool-context'
import { drawOverview } from '../window/draw-deck'
import { SeenTemplates } from './seen-templates'

type Sources = Pick<SlidesContext, 'window' | 'templates' | 'attachments' | 'look'>

const overviews = new SeenTemplates(async (window, parts) => {
  const pages = ownPages(parts)
  return pages.length > 0 ? await drawOverview(window, pages, parts) : null
})

/** The newest template's pages, for a model that sees: names and numbers don't tell it which design suits a slide. */
export async function templateLook(sources: Sources, limitMs = 10_000): Promise<SentLook | undefined> {
  const template = sources.templates.at(-1)
  if (!template || !sources.look) return undefined
  const jpeg = await overviews.see(template, sources, limitMs)
  const text = `[Tavrin: how ${template.id} looks, for choosing its designs and filling pages as its people do. A template lends only its look, and nothing of what it says.]`
  return jpeg ? { file: template.name, text, jpeg } : undefined
}
