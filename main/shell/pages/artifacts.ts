import type { Answer, Schemes } from '../../../desktop'
import { translate } from '../../../shared/texts/translate'

const kept = 40

/** Pages that a model wrote, for their previews. The page that shows them registers them again when they have gone. */
export class Artifacts {
  /** The one registered last stands at the end. */
  private readonly pages = new Map<string, { html: string; end(): void }>()

  constructor(private readonly schemes: Pick<Schemes, 'lendFiles'>) {}

  set(id: string, html: string): void {
    this.remove(id)
    const files = this.schemes.lendFiles()
    this.pages.set(id, { html: files.rewrite(html), end: files.end })
    const [oldest] = this.pages.keys()
    if (this.pages.size > kept && oldest !== undefined) this.remove(oldest)
  }

  answer(id: string): Answer {
    const headers = { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' }
    return { status: 200, headers, body: this.pages.get(id)?.html ?? expired() }
  }

  private remove(id: string): void {
    this.pages.get(id)?.end()
    this.pages.delete(id)
  }
}

function expired(): string {
  return `<p style="font:14px sans-serif;color:#888">${translate('预览内容已过期，请重新打开。')}</p>`
}
