import type { SentLook } from '../../chat'
import type { SlidesContext } from '../tool-context'
import { drawOverview } from '../window/draw-deck'
import { SeenTemplates } from './seen-templates'

type Sources = Pick<SlidesContext, 'window' | 'templates' | 'attachments' | 'look'>

const overviews = new SeenTemplates(drawOverview)

/** The newest template's pages, for a model that sees: names and numbers don't tell it which of them suits a slide. */
export async function templateLook(sources: Sources, limitMs = 10_000): Promise<SentLook | undefined> {
  const template = sources.templates.at(-1)
  if (!template || !sources.look) return undefined
  const jpeg = await overviews.see(template, sources, limitMs)
  const text = `[Tavrin: how the pages of ${template.id} look, for choosing and filling them as its people do. A template lends only its look, and nothing of what it says.]`
  return jpeg ? { file: template.name, text, jpeg } : undefined
}
