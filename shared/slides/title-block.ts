// Engineers and architects frame their sheets with fields such as "Project" and "Presented to", each with its label.
import { elementPattern } from '../office/write-xml'
import { decodeEntities } from '../office/xml'

export interface TalkField {
  label: string
  /** What it says of a talk. Nobody knows the number of the next one's file. */
  asks: 'title' | 'occasion' | 'number'
  /** What stands there now. */
  lines: string[]
  /** It is the place for the footer. */
  isFoot: boolean
}

const labels = {
  title:
    /^(project|subject|topic|title|projekt|thema|betreff|titel|proje(t|c?to)|progetto|proyecto|sujet|objet|titre|asunto|tema|título|assunto|oggetto|titolo|onderwerp|prosjekt|проект|тема|项目|主题)( (name|title|titel))?$/iu,
  occasion:
    /^(client|customer|audience|occasion|event|meeting|kunde|auftraggeber|bauherr|anlass|cliente?|occasion|evento|committente|klant|opdrachtgever|клиент|заказчик|客户|((presented|prepared|submitted|issued) (to|for))|(vorgelegt|erstellt|präsentiert) für|(présenté|préparé|soumis) (à|pour)|(presentado|preparado|apresentado) (a|para)|(presentato|preparato) (a|per)|(gepresenteerd|gemaakt) (aan|voor))$/iu,
  number:
    /^(file|job|project|drawing|document|order|contract|projekt|auftrags?|plan|dossier|projet|proyecto|progetto)[ -]?(no|nr|n°|nº|number|nummer|ref|code)\.?$/iu,
}

const shapes = elementPattern('p:sp')
const paragraphs = elementPattern('a:p')
const texts = /(?<=<a:t>)[^<]*(?=<\/a:t>)/g

export const saidIn = (xml: string) =>
  decodeEntities(xml.match(texts)?.join('') ?? '')
    .replace(/\s+/g, ' ')
    .trim()

export const linesOf = (shape: string) => [...shape.matchAll(paragraphs)].flatMap(([one]) => saidIn(one) || [])

function askedBy(label: string): TalkField['asks'] | undefined {
  const name = label.replace(/ ?[:：]$/, '')
  return (['title', 'occasion', 'number'] as const).find(kind => labels[kind].test(name))
}

/** The field that a shape of this master or layout fills, under its label or in one box with it. */
export function fieldOf(shape: string, sheet: string): TalkField | undefined {
  const isPlace = /<p:ph\b/.test(shape)
  const isFoot = /<p:ph\b[^<>]*\stype="ftr"/.test(shape)
  const lines = linesOf(shape)
  const [first = '', ...rest] = lines
  const own = isPlace ? undefined : askedBy(first)
  if (own) return rest.length > 0 ? { label: first, asks: own, lines: rest, isFoot } : undefined
  const box = isPlace && !isFoot ? undefined : boxOf(shape)
  if (!box || lines.length === 0) return undefined
  const isOver = (other: string) => {
    const label = boxOf(other)
    const down = label ? box.y - label.y : 0
    return !!label && Math.abs(label.x - box.x) < 1e5 && down > 0 && down < 1.5 * label.h
  }
  for (const other of sheet.match(shapes) ?? []) {
    const label = /<p:ph\b/.test(other) ? '' : saidIn(other)
    const asks = askedBy(label)
    if (asks && isOver(other)) return { label, asks, lines, isFoot }
  }
  return undefined
}

/** Down the page, those that a talk can fill. */
export function fieldsOn(sheet: string): TalkField[] {
  return (sheet.match(shapes) ?? [])
    .flatMap(shape => ({ field: fieldOf(shape, sheet), y: boxOf(shape)?.y ?? 0 }))
    .toSorted((one, other) => one.y - other.y)
    .flatMap(({ field }) => (field && field.asks !== 'number' ? field : []))
}

function boxOf(shape: string): { x: number; y: number; h: number } | undefined {
  const [, x, y] = /<a:off x="(-?\d+)" y="(-?\d+)"/.exec(shape) ?? []
  const [, h] = /<a:ext cx="\d+" cy="(\d+)"/.exec(shape) ?? []
  return x && y && h ? { x: Number(x), y: Number(y), h: Number(h) } : undefined
}
