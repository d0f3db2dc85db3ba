import { textLines, textOf } from '../../../../shared/office/text-lines'
import { type Change, changed } from './text-pieces'

/** A gap of a form that Word fills in by itself: until then it shows a hint, or an empty box. */
interface Control {
  /** Where its settings stand, and what it holds. */
  settings: Change
  content: Change
  text: string
}

const settingsPattern = /<w:sdtPr>(?:(?!<\/w:sdtPr>)[\s\S])*<\/w:sdtPr>/g
const [contentBegins, contentEnds] = ['<w:sdtContent>', '</w:sdtContent>']
const hintMark = /<w:showingPlcHdr\b[^<>]*\/>/
const ticked = /[☑☒✓✔✗xX]/
const unticked = /☐/

function controlsIn(xml: string, kind: RegExp): Control[] {
  return [...xml.matchAll(settingsPattern)].flatMap(({ index, 0: markup }) => {
    if (!kind.test(markup)) return []
    const start = xml.indexOf(contentBegins, index) + contentBegins.length
    const end = xml.indexOf(contentEnds, start)
    if (start < contentBegins.length || end < 0) return []
    const content = xml.slice(start, end)
    return {
      settings: { start: index, end: index + markup.length, markup },
      content: { start, end, markup: content },
      text: textLines(`<w:p>${content}</w:p>`, 'w')
        .map(({ pieces }) => textOf(pieces))
        .join('\n')
        .trim(),
    }
  })
}

/**
 * Has Word know what was written into the gaps of a form. It would take words where a hint stood for that hint, and put
 * others in their place at the first click; and a box would not be ticked for who reads its state. `before` is the old xml.
 */
export function withFilledControls(xml: string, before: string): string {
  const hints = new Set(controlsIn(before, hintMark).map(({ text }) => text))
  const filled = controlsIn(xml, hintMark).filter(({ text }) => text && !hints.has(text))
  const written = filled.flatMap(({ settings, content }) => [
    { ...settings, markup: settings.markup.replace(hintMark, '') },
    { ...content, markup: content.markup.replace(/<w:rStyle\b[^<>]*\/>/g, '') }, // that of hints
  ])
  const boxes = controlsIn(xml, /<w14:checkbox>/).flatMap(({ settings, text }) => {
    if (!ticked.test(text) && !unticked.test(text)) return []
    const state = ticked.test(text) ? '1' : '0'
    return { ...settings, markup: settings.markup.replace(/(<w14:checked w14:val=")[^"]*/, `$1${state}`) }
  })
  return changed(xml, [...written, ...boxes])
}
