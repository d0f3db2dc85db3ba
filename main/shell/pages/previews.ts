import type { Answer, Off, Schemes } from '../../../desktop'

/** Pages that a model wrote. They are served on a site of their own, where they reach only the files that they name. */
export class Previews {
  private readonly pages = new Map<string, string>()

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

  /** Null where there is no page. */
  answer(host: string, id: string): Answer | null {
    const html = this.pages.get(`${host}/${id}`)
    return html === undefined ? null : pageAnswer(html)
  }
}

export function pageAnswer(body: string): Answer {
  return { status: 200, headers: { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' }, body }
}
