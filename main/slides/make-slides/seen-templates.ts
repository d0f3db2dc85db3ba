import { within } from '../../../shared/pacing/within'
import type { TemplateParts } from '../../../shared/slides/template'
import { log } from '../../shell'
import { loadPptxTemplate } from '../pptx'
import type { SentFile } from '../sent-files'
import type { SlidesContext } from '../tool-context'
import { lightParts } from '../window/pictures'
import type { SlidesWindow } from '../window/slides-window'

export type TemplateSources = Pick<SlidesContext, 'window' | 'attachments'>

const mostCached = 8

/** What only the slides window can tell of a template. It is kept for the newest ones, by their addresses. */
export class SeenTemplates<Seen> {
  private readonly seen = new Map<string, Promise<Seen | null>>()

  constructor(private readonly look: (window: SlidesWindow, parts: TemplateParts) => Promise<Seen | null>) {}

  /** Null: it can't be drawn, or not in time. One that comes late is there for the next question. */
  see(template: SentFile, sources: TemplateSources, limitMs: number): Promise<Seen | null> {
    const known = this.seen.get(template.ref)
    const seeing = known ?? this.open(template, sources)
    if (!known) this.seen.set(template.ref, seeing)
    for (const oldest of [...this.seen.keys()].slice(0, -mostCached)) this.seen.delete(oldest)
    return within(limitMs, seeing, () => null)
  }

  private async open(template: SentFile, { window, attachments }: TemplateSources): Promise<Seen | null> {
    try {
      // The window opens meanwhile.
      const [{ parts }] = await Promise.all([loadPptxTemplate(template, { attachments }), window.use(async () => {})])
      return await this.look(window, await lightParts(window, parts))
    } catch (error) {
      log("slides: a template's look failed", error)
      return null
    }
  }
}
