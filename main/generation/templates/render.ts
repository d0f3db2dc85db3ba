/*
 * Turns a template's address and body into those of a real request by putting variables in place
 * of placeholders. Addresses are filled as text. A body is parsed first and filled value by value,
 * so a quote mark or a line break in a prompt can't break its JSON.
 */
import { isWebAddress } from '../../../shared/basics/addresses'
import { lookUp } from '../../../shared/basics/look-up'
import { isRecord, jsonIn } from '../../../shared/basics/values'
import { parseTemplateBody, placeholderPattern } from '../../../shared/media/template-body'
import { translate } from '../../../shared/texts/translate'
import { MediaApiError } from '../service/errors'

export type Variables = Record<string, string>

/**
 * An unknown variable becomes empty text. The replacement is a function, so "$&" in a prompt is
 * inserted as it stands.
 */
export function fillPlaceholders(text: string, vars: Variables, quote = (value: string) => value): string {
  return text.replace(placeholderPattern, (_, name: string) => quote(lookUp(vars, name) ?? ''))
}

/** Values in the query are encoded: a prompt with "&" or "#" in it stays one value. */
export function fillAddress(address: string, vars: Variables): string {
  // Only what follows the first "?" is encoded; values in the path go in raw. `toWellFormed` is
  // needed because `encodeURIComponent` throws on half a surrogate pair.
  const [path = '', ...query] = address.split('?')
  const encode = (value: string) => encodeURIComponent(value.toWellFormed())
  const filled = [fillPlaceholders(path, vars), ...query.map(text => fillPlaceholders(text, vars, encode))].join('?')
  return isWebAddress(filled) ? filled : `${vars.base}/${filled.replace(/^\/+/, '')}`
}

/** Fields whose variable is empty are left out, so that one template serves with and without a picture. */
export function renderTemplateBody(body: string, vars: Variables): unknown {
  const value = parseTemplateBody(body)
  if (value === undefined) throw new MediaApiError(0, '', translate('接口模板里的请求体不是有效的 JSON'))
  return render(value, vars) ?? {}
}

/** Undefined: left out. */
function render(value: unknown, vars: Variables): unknown {
  if (typeof value === 'string') return renderText(value, vars)
  if (Array.isArray(value)) {
    // A list that loses all its items goes too, while one written as [] stays.
    const rendered = value.map(item => render(item, vars)).filter(item => item !== undefined)
    return rendered.length > 0 || value.length === 0 ? rendered : undefined
  }
  if (!isRecord(value)) return value
  // `$if` names a variable: where that is empty, the whole record is left out. The key itself is
  // never sent.
  const { $if, ...fields } = value
  if ($if !== undefined && !lookUp(vars, String($if))) return undefined
  const rendered = Object.entries(fields).map(([key, field]) => [key, render(field, vars)])
  return Object.fromEntries(rendered.filter(([, field]) => field !== undefined))
}

/**
 * Takes the pattern's source without its flags: a global one would make `exec` remember its
 * position between calls.
 */
const onePlaceholder = new RegExp(`^${placeholderPattern.source}$`)
const asFlag = (text: string) => text === 'true' || text === '1'

const types: Record<string, (text: string) => unknown> = {
  number: text => (Number.isFinite(Number(text)) ? Number(text) : undefined),
  bool: asFlag,
  boolean: asFlag,
  json: jsonIn,
  /** Only what comes out as it was written: a long id is no number. */
  bare: text => (String(Number(text)) === text ? Number(text) : text),
}

/**
 * Only a text that is a single placeholder can change its type or vanish; mixed text stays text.
 * As `bare`, "8" becomes 8, but "007" stays "007".
 */
function renderText(text: string, vars: Variables): unknown {
  const [, name, type = ''] = onePlaceholder.exec(text) ?? []
  if (!name) return fillPlaceholders(text, vars)
  const value = lookUp(vars, name)
  return value ? (lookUp(types, type) ?? String)(value) : undefined
}
