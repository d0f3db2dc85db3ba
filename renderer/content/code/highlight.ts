import { LateLibrary } from '../../kit/late-library'
import { escapeHtml } from '../texts/escape-html'
import { codeLanguage } from './languages'

export const highlighter = new LateLibrary(async () => (await import('./highlighter')).highlighter)

/** The code as HTML with coloured words; only escaped while the highlighter is away or doesn't know the language. */
export function highlightCode(code: string, languageWord: string): string {
  return new CodePainter().paint(code, languageWord).join('')
}

/** Long enough to be worth the cut, short enough to be coloured within a frame. */
const pieceLines = 60

/**
 * Colours code that may still be growing. It is cut into pieces where no string, comment or tag is open, and a piece
 * that is followed by another one is never coloured again.
 */
export class CodePainter {
  private language = ''
  private painter: typeof highlighter.current
  /** The start of the code whose pieces are final, and these. */
  private source = ''
  private pieces: string[] = []
  /** The newest end was coloured up to here, at this cost. */
  private end = { code: '', html: '', at: 0, ms: 0 }

  /** One HTML text for each piece. `growing`: more will come soon, so expensive work may wait. */
  paint(code: string, languageWord: string, growing = false): string[] {
    const painter = highlighter.current
    const language = codeLanguage(languageWord)
    if (!painter?.learn(language)) return [escapeHtml(code)]
    if (painter !== this.painter || language !== this.language || !code.startsWith(this.source)) {
      Object.assign(this, { painter, language, source: '', pieces: [], end: { code: '', html: '', at: 0, ms: 0 } })
    }
    let rest = code.slice(this.source.length)
    if (growing && rest.startsWith(this.end.code) && performance.now() - this.end.at < this.end.ms * 10) {
      return [...this.pieces, this.end.html + escapeHtml(rest.slice(this.end.code.length))]
    }
    const start = performance.now()
    let lines = pieceLines
    for (let cut = lineEnd(rest, lines); cut > 0; cut = lineEnd(rest, lines)) {
      const { value, _top } = painter.highlight(rest.slice(0, cut), language)
      if (_top && 'parent' in _top && _top.parent) {
        lines *= 2 // something is open here: take the next lines along
        continue
      }
      this.pieces.push(value)
      this.source += rest.slice(0, cut)
      rest = rest.slice(cut)
      lines = pieceLines
    }
    const html = painter.highlight(rest, language).value
    this.end = { code: rest, html, at: performance.now(), ms: performance.now() - start }
    return [...this.pieces, html]
  }
}

/** Where that many lines end, or 0 when the text is shorter. */
function lineEnd(text: string, lines: number): number {
  let at = 0
  for (let line = 0; line < lines; line++) {
    at = text.indexOf('\n', at) + 1
    if (at === 0) return 0
  }
  return at
}
