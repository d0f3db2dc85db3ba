import type { GenParamKey, GenParams, VideoSpecParam } from '../chat/generation'
import type { VideoSpec } from './video-interfaces'
import { coerceGenParam } from './video-spec'

/** Ways to name a setting in a sentence, each with the value that it means. The first that is found counts. */
type Way = [pattern: RegExp, value: (match: RegExpExecArray) => string]

const digits = '零一二三四五六七八九'
const numberOf = (digit = '') => digits.indexOf(digit.replace('两', '二'))
/** Up to 99. */
const numeral = `(?<!百[${digits}十]{0,2})(?=[${digits}两十])(?:([${digits}]?)(十))?([${digits}两]?)`

const ways: Record<GenParamKey, Way[]> = {
  resolution: [
    [/(?<![\d.])(360|480|540|720|768|1080|1440|2160)\s*[pP](?![a-z])/, ([, size = '']) => size],
    [/\b[42]k\b/i, ([size]) => (size.startsWith('4') ? '2160' : '1440')],
    [/全高清|超清|蓝光|超高清|标清|高清/, ([word]) => ({ 标清: '480', 高清: '720' })[word] ?? '1080'],
  ],
  ratio: [
    [/(?<!\d)(21|16|9|4|3|1)\s*[:：比/]\s*(9|16|3|4|1)(?!\d)/, ([, width, height]) => `${width}:${height}`],
    [/横屏|横版|宽屏|landscape|horizontal/i, () => '16:9'],
    [/竖屏|竖版|portrait|vertical/i, () => '9:16'],
    [/正方形|方形|方屏|\bsquare\b/i, () => '1:1'],
  ],
  duration: [
    [/(?<![\d.])(\d{1,2}(?:\.\d)?)\s*(?:秒钟?|s(?![a-z])|sec(?:ond)?s?\b)/i, ([, seconds = '']) => seconds],
    [
      new RegExp(`${numeral}\\s*秒`),
      ([, tens, ten, ones]) => String((ten ? 10 * (numberOf(tens) || 1) : 0) + numberOf(ones)),
    ],
  ],
}

/** Takes the settings of a video out of what the user wrote. `rest` is the text without them. */
export function parseVideoSettingsText(
  text: string,
  { params }: Pick<VideoSpec, 'params'>,
): { values: GenParams; rest: string } {
  const values: GenParams = {}
  let rest = text
  for (const param of params) {
    const found = findWish(rest, param)
    if (!found) continue
    rest = found.rest
    if (found.value) values[param.key] = found.value
  }
  return { values, rest: tidied(rest) }
}

function findWish(text: string, param: VideoSpecParam): { value: string | undefined; rest: string } | undefined {
  for (const [pattern, meant] of ways[param.key]) {
    const match = pattern.exec(text)
    if (!match) continue
    const rest = `${text.slice(0, match.index)} ${text.slice(match.index + match[0].length)}`
    return { value: coerceGenParam(param, meant(match)), rest }
  }
  return undefined
}

/** Closes the gaps that the settings leave. */
function tidied(text: string): string {
  return text
    .replace(/[，,、；;]\s*(?=[，,、；;。.]|$)/g, '')
    .replace(/\s+/g, ' ')
    .replace(/(?<=[\u3400-\u9fff]) (?=[\u3400-\u9fff，。、])|(?<=[，。、]) (?=[\u3400-\u9fff])/g, '')
    .replace(/^[\s，,、；;]+/, '')
    .trim()
}

/** "好的", "ok": the user agrees and adds nothing. */
export function isPlainAgreement(text: string): boolean {
  const words = /好的|好吧|好|行|可以|就用|就|用|吧|嗯|那|这样|这个|设置|参数|okay|ok|yes|please|[\s，,。.!！~、:：]/gi
  return text.replace(words, '') === ''
}
