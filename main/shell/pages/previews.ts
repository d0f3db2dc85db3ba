import { randomBytes } from 'node:crypto'
import type { Answer, Off, Schemes } from '../../../desktop'

/** Pages that a model wrote. They are served on a site of their own, where they reach only the files that they name. */
export class Previews {
  private readonly pages = new Map<string, string>()
  private readonly sites = new Map<string, (path: string) => Promise<Answer>>()

  constructor(private readonly schemes: Pick<Schemes, 'lendFiles'>) {}

  /** Serves the page as `zivel-preview://<host>/<id>`, until it is taken back. */
  add(host: string, id: string, html: string): Off {
    const files = this.schemes.lendFiles()
    this.pages.set(`${host}/${id}`, files.rewrite(html))
    return () => {
      files.end()
      this.pages.delete(`${host}/${id}`)
    }
  }

  /** A site of its own, for a page that is drawn with files of its folder. `answer` gets the path that is asked for. */
  addSite(answer: (path: string) => Promise<Answer>): { address: string; end: Off } {
    const host = `site-${randomBytes(16).toString('hex')}`
    this.sites.set(host, answer)
    return { address: `zivel-preview://${host}`, end: () => void this.sites.delete(host) }
  }

  /** Null where there is no page. */
  answer(host: string, path: string): Answer | Promise<Answer> | null {
    const site = this.sites.get(host)
    if (site) return site(path)
    const id = path.replace(/^\/+/, '')
    const html = this.pages.get(`${host}/${id}`)
    return html === undefined ? null : pageAnswer(html)
  }
}

export function pageAnswer(body: string): Answer {
  return { status: 200, headers: { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' }, body }
}
