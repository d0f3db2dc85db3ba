import { isRecord } from '../../../../shared/basics/values'
import { parseTemplateBody, placeholderPattern } from '../../../../shared/media/template-body'
import type { VideoApiTemplate } from '../../../../shared/models/providers'
import { translate } from '../../../../shared/texts/translate'

type Checked = { problem: string; template: null } | { problem: null; template: VideoApiTemplate }

const isFilled = (value: unknown) => typeof value === 'string' && value !== ''

/** The first that fails is told; its text is to be translated. */
const rules: [holds: (template: Record<string, unknown>) => boolean, problem: string][] = [
  [({ url }) => isFilled(url), '缺少 url（提交任务的地址）'],
  [({ body }) => typeof body === 'string', '缺少 body（请求体）'],
  [({ body }) => parseTemplateBody(String(body)) !== undefined, 'body 里的 JSON 写得不对'],
  [({ result }) => isFilled(result), '缺少 result（结果地址在返回内容里的位置）'],
  [({ id, pollUrl }) => !id || isFilled(pollUrl), '有 id 时还需要 pollUrl（查询任务的地址，用 {{id}}）'],
  [({ pollUrl }) => !pollUrl || /\{\{\s*id\s*\}\}/.test(String(pollUrl)), 'pollUrl 里要用 {{id}} 放任务 ID'],
]

const names =
  /^(model|prompt|image|(image|video|audio)(s|[1-9]\d*)|resolution|RESOLUTION|ratio|duration|size|width|height|apiKey|base|origin|id)$/

/** A misspelt one would leave its field out without a word. */
function unknownPlaceholder(template: Record<string, unknown>): string | undefined {
  const texts = JSON.stringify(template)
  return [...texts.matchAll(placeholderPattern)].find(([, name = '']) => !names.test(name))?.[0]
}

/** Reads a template as the user typed it. Its body may be written as an object. */
export function validateVideoTemplate(text: string): Checked {
  let typed: unknown
  try {
    typed = JSON.parse(text)
  } catch (error) {
    return { problem: translate('不是有效的 JSON：{0}', (error as Error).message.slice(0, 80)), template: null }
  }
  if (!isRecord(typed)) return { problem: translate('模板应该是一个 JSON 对象'), template: null }
  const template = typed.body && typeof typed.body === 'object' ? { ...typed, body: JSON.stringify(typed.body) } : typed
  const broken = rules.find(([holds]) => !holds(template))
  if (broken) return { problem: translate(broken[1]), template: null }
  const unknown = unknownPlaceholder(template)
  if (unknown) return { problem: translate('没有这个占位符：{0}', unknown), template: null }
  return { problem: null, template: template as unknown as VideoApiTemplate }
}

/**
 * The template as the editor shows it: a body that is plain JSON stands there as such, not as one long line full of
 * escapes.
 */
export function templateText(template: VideoApiTemplate): string {
  try {
    const body: unknown = JSON.parse(template.body ?? '')
    return JSON.stringify(isRecord(body) ? { ...template, body } : template, null, 2)
  } catch {
    return JSON.stringify(template, null, 2)
  }
}
