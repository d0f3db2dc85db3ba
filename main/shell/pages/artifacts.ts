import type { Answer, Off } from '../../../desktop'
import { translate } from '../../../shared/texts/translate'
import { type Previews, pageAnswer } from './previews'

const kept = 40

/** The previews that the window shows. It registers them again when they have gone. */
export class Artifacts {
  /** How each is taken back. The one registered last stands at the end. */
  private readonly pages = new Map<string, Off>()

  constructor(private readonly previews: Previews) {}

  set(id: string, html: string): void {
    this.remove(id)
    this.pages.set(id, this.previews.add('artifact', id, html))
    const [oldest] = this.pages.keys()
    if (this.pages.size > kept && oldest !== undefined) this.remove(oldest)
  }

  private remove(id: string): void {
    this.pages.get(id)?.()
    this.pages.delete(id)
  }
}

export function expiredArtifact(): Answer {
  return pageAnswer(`<p style="font:14px sans-serif;color:#888">${translate('预览内容已过期，请重新打开。')}</p>`)
}
