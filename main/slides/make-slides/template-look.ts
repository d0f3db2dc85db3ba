import type { TemplateRef } from '../../../shared/chat/chat'
import { within } from '../../../shared/pacing/within'
import type { SentLook } from '../../chat'
import { log } from '../../shell'
import { loadPptxTemplate, ownPages } from '../pptx'
import type { SlidesContext } from '../tool-context'
import { drawOverview } from '../window/draw-deck'
import { lightParts } from '../window/pictures'

type Sources = Pick<SlidesContext, 'window' | 'templates' | 'attachments' | 'look'>

/** Of the newest templates, by their addresses. Null: it can't be drawn. */
const drawn = new Map<string, Promise<Uint8Array | null>>()
const mostCached = 8

/** The newest template's pages, for a model that sees: names and numbers don't tell it which design suits a slide. */
export async function templateLook(sources: Sources, limitMs = 8000): Promise<SentLook | undefined> {
  const template = sources.templates.at(-1)
  if (!template || !sources.look) return undefined
  const known = drawn.get(template.ref)
  const drawing = known ?? draw(template, sources)
  if (!known) drawn.set(template.ref, drawing)
  for (const oldest of [...drawn.keys()].slice(0, -mostCached)) drawn.delete(oldest)
  // One that comes late is there for the next question.
  const jpeg = await within(limitMs, drawing, () => null)
  const text = `[Tavrin: how ${template.id} looks, for choosing its designs and filling pages as its people do. A template lends only its look, and nothing of what it says.]`
  return jpeg ? { file: template.name, text, jpeg } : undefined
}

async function draw(template: TemplateRef, { window, attachments }: Sources): Promise<Uint8Array | null> {
  try {
    // The window opens meanwhile.
    const [{ parts }] = await Promise.all([
      loadPptxTemplate(template, { attachments, window }),
      window.use(async () => {}),
    ])
    const light = await lightParts(window, parts)
    const pages = ownPages(light)
    return pages.length > 0 ? await drawOverview(window, pages, light) : null
  } catch (error) {
    log("slides: a template's look failed", error)
    return null
  }
}
