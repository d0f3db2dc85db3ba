import { attributeOf, walkXml } from '../../shared/office/xml'
import { translate } from '../../shared/texts/translate'
import type { TextBudget } from './text-budget'
import { openZip, type Zip } from './zip'

/** Millimetres. Words whose places differ less stand on one line. */
const sameLine = 1.5

interface Words {
  x: number
  y: number
  text: string
}

/** The text of an OFD file, the form of electronic invoices and official letters in China: its lines as they stand on the page. */
export function ofdText(bytes: Uint8Array, budget: TextBudget): { text: string; pages: number } {
  const zip = openZip(bytes)
  const root = zip.names.find(name => name.endsWith('document.xml'))
  if (!root) throw new Error(translate('文件已损坏'))
  const folder = root.slice(0, -'document.xml'.length)
  const pages = new Set<string>() // a hostile file names one again and again
  /** What many pages have in common, such as the form of an invoice. */
  const templates = new Map<string, string>()
  forEachTag(zip, root, (name, attribute) => {
    const written = attribute('BaseLoc')
    const place = written.startsWith('/') ? written : folder + written
    if (name === 'Page') pages.add(place)
    else if (name === 'TemplatePage') templates.set(attribute('ID'), place)
  })
  const formWords = new Map<string, Words[]>()
  const texts = [...pages].map(page => {
    if (budget.isSpent) return ''
    const words = wordsOn(zip, page)
    forEachTag(zip, page, (name, attribute) => {
      const template = name === 'Template' && templates.get(attribute('TemplateID'))
      if (!template) return
      const own = formWords.get(template) ?? wordsOn(zip, template)
      formWords.set(template, own)
      words.push(...own)
    })
    const text = inLines(words)
    budget.take(text.length)
    return text
  })
  return { text: texts.join('\n\n').trim(), pages: pages.size }
}

function wordsOn(zip: Zip, page: string): Words[] {
  const words: Words[] = []
  let [left, top] = [0, 0]
  let isText = false
  forEachTag(
    zip,
    page,
    (name, attribute) => {
      if (name === 'TextObject') [left = 0, top = 0] = attribute('Boundary').trim().split(/\s+/).map(Number)
      isText = name === 'TextCode'
      const within = (axis: string) => Number(attribute(axis)) || 0
      if (isText) words.push({ x: left + within('X'), y: top + within('Y'), text: '' })
    },
    text => {
      const last = isText && words.at(-1)
      if (last) last.text += text
    },
  )
  return words.filter(({ text }) => text.trim())
}

function inLines(words: Words[]): string {
  const lines: Words[][] = []
  for (const one of words.sort((a, b) => a.y - b.y)) {
    const line = lines.at(-1)
    if (line?.[0] && one.y - line[0].y < sameLine) line.push(one)
    else lines.push([one])
  }
  const ordered = lines.map(line => line.sort((a, b) => a.x - b.x).map(({ text }) => text.trim()))
  return ordered.map(line => line.join('\t')).join('\n')
}

/** Each program writes a prefix of its own. */
function forEachTag(
  zip: Zip,
  path: string,
  open: (name: string, attribute: (name: string) => string) => void,
  text?: (text: string) => void,
): void {
  const visit = (name: string, attributes: string) =>
    open(name.replace(/^.*:/, ''), wanted => attributeOf(attributes, wanted) ?? '')
  walkXml(zip.text(path) ?? '', { open: visit, text })
}
