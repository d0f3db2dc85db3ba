import type { PDFDocumentProxy } from 'pdfjs-dist'
import type { TextItem } from 'pdfjs-dist/types/src/display/api'
import { lookUp } from '../../shared/basics/look-up'

/** What a form asks for. The boxes of one choice make one field. */
export interface FormField {
  /** Short, and no other field's. */
  key: string
  kind: 'text' | 'box' | 'choice' | 'list'
  value: string
  places: FieldPlace[]
  /** Of a list. */
  options: string[]
  /** Letters that fit; 0 for any number. */
  most: number
  /** Only the form itself fills it. */
  isLocked: boolean
}

interface FieldPlace {
  page: number
  /** Left, bottom, right, top. */
  rect: number[]
  /** What the field holds when this box is ticked. */
  on: string
}

/** As the reader tells it of each place. */
interface FoundPlace {
  type: string
  page: number
  rect?: number[]
  value?: string | null
  exportValues?: string
  items?: { displayValue: string | null; exportValue: string | null }[]
  charLimit?: number
  editable?: boolean
  hidden?: boolean
  password?: boolean
}

const kinds = { text: 'text', checkbox: 'box', radiobutton: 'choice', combobox: 'list', listbox: 'list' } as const

const [ticked, unticked] = ['☑', '☐']
/** What `withFields` shows. */
export const formHint = '[A form: [name=value] is a field]'

/** In no file but a form are there any. */
export async function formFields(pdf: PDFDocumentProxy): Promise<FormField[]> {
  const found = ((await pdf.getFieldObjects()) ?? {}) as Record<string, FoundPlace[]>
  const names = Object.keys(found)
  const short = (name: string) => name.replace(/^.*\./s, '')
  const counts = new Map<string, number>()
  for (const name of names) counts.set(short(name), (counts.get(short(name)) ?? 0) + 1)
  return names.flatMap(name => {
    const places = (found[name] ?? []).filter(
      ({ type, rect, hidden, password }) => lookUp(kinds, type) && rect && !hidden && !password,
    )
    const [first] = places
    if (!first) return []
    const ons = new Set(places.map(({ exportValues }) => exportValues))
    const kind = first.type === 'checkbox' && ons.size > 1 ? 'choice' : lookUp(kinds, first.type)
    return {
      key: counts.get(short(name)) === 1 ? short(name) : name,
      kind: kind ?? 'text',
      value: first.value ?? '',
      places: places.map(({ page, rect = [], exportValues = '' }) => ({ page, rect, on: exportValues })),
      options: (first.items ?? []).map(({ displayValue, exportValue }) => displayValue ?? exportValue ?? ''),
      most: first.charLimit ?? 0,
      isLocked: !first.editable,
    }
  })
}

/** Of a page's text, with its fields beside the words that are nearest to them. */
export function withFields(items: TextItem[], fields: FormField[], page: number): string[] {
  const marks = items.map(() => ({ before: '', after: '' }))
  const alone: string[] = []
  for (const field of fields) {
    for (const place of field.places) {
      if (place.page !== page) continue
      const value = shownValue(field, place)
      const limit = field.most > 0 ? ` (${field.most} letters)` : ''
      const mark = field.isLocked ? value : `[${field.key}=${value}]${limit}`
      const { index, isAfter } = wordsFor(items, place, field.kind)
      const at = marks[index]
      if (!at) alone.push(mark)
      else if (isAfter) at.before += `${mark} `
      else at.after += ` ${mark}`
    }
  }
  const text = items.map(({ str, hasEOL }, i) => `${marks[i]?.before}${str}${marks[i]?.after}${hasEOL ? '\n' : ''}`)
  return alone.length > 0 ? [...text, `\n${alone.join('\n')}`] : text
}

const mostOptions = 30

function shownValue({ kind, value, options }: FormField, { on }: FieldPlace): string {
  if (kind === 'box') return value === on ? ticked : unticked
  if (kind === 'choice') return `${value === on ? ticked : unticked} ${on}`
  const list = options.slice(0, mostOptions).join(' | ')
  if (kind === 'list') return `${value} (${list}${options.length > mostOptions ? ' | …' : ''})`
  return value.replace(/\r\n?|\n/g, '↵')
}

/** The nearest words: beside the field or above it, and rather behind a box. */
function wordsFor(items: TextItem[], { rect }: FieldPlace, kind: FormField['kind']) {
  const [left = 0, bottom = 0, right = 0, top = 0] = rect
  const isBox = kind === 'box' || kind === 'choice'
  let nearest = { index: -1, isAfter: false, far: 250 }
  for (const [index, { str, transform, width }] of items.entries()) {
    if (!str.trim()) continue
    const [x = 0, y = 0] = transform.slice(4)
    const isAfter = x >= right - 2
    const across = isAfter ? x - right : left - (x + width)
    const isBeside = y > bottom - 4 && y < top + 2
    const isAbove = y >= top - 2 && x < right && x + width > left
    if (!isBeside && !isAbove) continue
    const far = isBeside ? Math.max(0, across) * (isAfter === isBox ? 1 : 4) : 3 * (y - top) + 20
    if (far < nearest.far) nearest = { index, isAfter: isBeside && isAfter, far }
  }
  return nearest
}
