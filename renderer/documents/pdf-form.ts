import type { PDFDocumentProxy } from 'pdfjs-dist'
import type { TextItem } from 'pdfjs-dist/types/src/display/api'
import { lookUp } from '../../shared/basics/look-up'
import type { FilledForm, TextEdit } from '../../shared/slides/jobs'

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
  id: string
  page: number
  /** Left, bottom, right, top. */
  rect: number[]
  /** What the field holds when this box is ticked. */
  on: string
}

/** As the reader tells it of each place. */
interface FoundPlace {
  id: string
  name: string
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
/** What a field holds of whose boxes none is ticked. */
const off = 'Off'

/** How a model fills what `withFields` shows. */
export const formHint =
  '[A form: [name=value] is a field. To fill it, edit this file: the new text has a line name=value for each field (☑ or ☐ for a box)]'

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
      places: places.map(({ id, page, rect = [], exportValues = '' }) => ({ id, page, rect, on: exportValues })),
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

/** Puts what the edits say into the fields. The answer tells what has changed, for the user to see. */
export function fillFields(pdf: PDFDocumentProxy, fields: FormField[], edits: TextEdit[]): FilledForm['changes'] {
  const open = fields.filter(({ isLocked }) => !isLocked)
  return edits
    .flatMap(edit => valuesIn(edit, open))
    .flatMap(([field, given]) => {
      const value = valueFor(field, given.replaceAll('↵', '\n').trim())
      for (const { id, on } of field.places) {
        const isBox = field.kind === 'box' || field.kind === 'choice'
        pdf.annotationStorage.setValue(id, { value: isBox ? value === on : value })
      }
      const told = (value: string) => {
        if (field.kind === 'box') return value === field.places[0]?.on ? ticked : unticked
        return field.kind === 'choice' && value === off ? '' : value
      }
      return { key: field.key, from: told(field.value), to: told(value) }
    })
}

/** "[name=Ada]" or lines "name=Ada"; else the edit finds a field, whose value is its new text, or words in values. */
function valuesIn({ find, replace }: TextEdit, fields: FormField[]): [FormField, string][] {
  const text = `\n${replace}`
  const starts = fields
    .flatMap(field =>
      [`\n${field.key}=`, `[${field.key}=`].flatMap(start => {
        const at = text.indexOf(start)
        return at < 0 ? [] : { field, at, end: at + start.length, isClosed: start.startsWith('[') }
      }),
    )
    .sort((a, b) => a.at - b.at)
  if (starts.length > 0) {
    return starts.map(({ field, end, isClosed }, i) => {
      const value = text.slice(end, starts[i + 1]?.at)
      return [field, isClosed ? value.replace(/\].*$/s, '') : value]
    })
  }
  const asked = find.trim().replace(/=[^=]*$/, '')
  const field = fields.find(({ key }) => asked === key || asked.endsWith(`[${key}`))
  if (field) return [[field, replace]]
  const holding = fields.filter(({ kind, value }) => kind === 'text' && find.trim() && value.includes(find))
  if (holding.length > 0) return holding.map(field => [field, field.value.replaceAll(find, () => replace)])
  throw new Error(`no field is named so. A line is name=value, with one of these names: ${namesOf(fields)}`)
}

const namesOf = (fields: FormField[]) => fields.map(({ key }) => key).join(', ')

const yes = /^(?:☑|☒|✓|✔|√|x|yes|on|true|1|是)$/i
const no = /^(?:☐|no|off|false|0|否|)$/i

function valueFor({ key, kind, places, options, most, ...field }: FormField, given: string): string {
  if (kind === 'text') {
    if (most > 0 && given.length > most) throw new Error(`${key} takes ${most} letters, not ${given.length}`)
    return given
  }
  const same = (one: string) => one.toLowerCase() === given.replace(/^[☑☐]\s*/, '').toLowerCase()
  if (kind === 'list') {
    const option = options.find(same)
    if (option === undefined) throw new Error(`${key} takes one of these: ${options.join(' | ')}`)
    return option
  }
  const on = places.map(({ on }) => on)
  const wanted = on.find(same) ?? (kind === 'box' && yes.test(given) ? on[0] : undefined)
  if (wanted !== undefined) return given.startsWith(unticked) ? (field.value === wanted ? off : field.value) : wanted
  if (no.test(given)) return off
  throw new Error(`${key} takes ${kind === 'box' ? `${ticked} or ${unticked}` : `one of these: ${on.join(' | ')}`}`)
}
