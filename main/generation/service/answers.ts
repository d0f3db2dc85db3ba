import { isWebAddress } from '../../../shared/basics/addresses'
import { clamp, jsonIn } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import { MediaApiError } from './errors'

/** No two services put things in the same place of their answers. */

export function parseGenAnswer(status: number, text: string): unknown {
  const answer = jsonIn(text)
  if (answer !== undefined) return answer
  const start = text.slice(0, 2000).replace(/\s+/g, ' ').slice(0, 160)
  throw new MediaApiError(status, text, translate('接口返回的内容不是 JSON：{0}', start))
}

/** The first of the paths that leads to something: "output.task_id|data[0].id". */
export function pickPath(answer: unknown, paths: string | undefined): unknown {
  return String(paths ?? '')
    .split('|')
    .map(path =>
      path
        .trim()
        .split(/[.[\]]/)
        .filter(Boolean),
    )
    .map(keys => (keys.length > 0 ? keys.reduce(fieldOf, answer) : undefined))
    .find(value => value !== undefined && value !== null && value !== '')
}

/** What `pickPath` finds, as a text; empty where there is nothing. */
export function pickText(answer: unknown, paths: string | undefined): string {
  const value = pickPath(answer, paths) ?? ''
  return typeof value === 'string' ? value : JSON.stringify(value)
}

/** Why an answer without a result has none. Some services refuse with a status that means success. */
export function reasonIn(answer: unknown): string {
  return pickText(answer, 'error.message|error.msg|error|message|msg|detail')
}

/** 0 to 100, as a number or as "45%". */
export function pickPercentage(answer: unknown, paths: string): number | undefined {
  const value = Number.parseFloat(pickText(answer, paths))
  return Number.isNaN(value) ? undefined : clamp(value, 0, 100)
}

const signs = {
  video: { address: /^https?:\/\/.*\.(mp4|mov|webm|m4v)(\?|$)/i, key: /video/i },
  image: { address: /^data:image\/|^https?:\/\/.*\.(png|jpe?g|webp|gif)(\?|$)/i, key: /image|img/i },
}

/** For an answer whose template doesn't say where the result is. */
export function findMediaUrl(answer: unknown, kind: 'image' | 'video'): string | undefined {
  const texts = [...textsIn(answer, '')]
  const found =
    texts.find(({ text }) => signs[kind].address.test(text)) ??
    texts.find(({ key, text }) => signs[kind].key.test(key) && isWebAddress(text))
  return found?.text
}

function fieldOf(value: unknown, key: string): unknown {
  return typeof value === 'object' && value !== null && Object.hasOwn(value, key) ? Reflect.get(value, key) : undefined
}

function* textsIn(value: unknown, key: string): Generator<{ key: string; text: string }> {
  if (typeof value === 'string') yield { key, text: value }
  if (typeof value !== 'object' || value === null) return
  for (const [name, inner] of Object.entries(value)) yield* textsIn(inner, Array.isArray(value) ? key : name)
}
