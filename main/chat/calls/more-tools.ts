import { translate } from '../../../shared/texts/translate'
import type { LoadToolsMeta } from '../../../shared/tools/tool-cards'
import { functionTool } from '../../../shared/tools/tool-declaration'
import type { ToolFamily } from '../tool-family'
import { aboutApp } from './about-app'

/** What the model reads of each, and what the user sees. */
const groups: Record<string, [use: string, title: string]> = {
  slides: ['PowerPoint', '幻灯片'],
  figures: ['charts, drawings', '图表'],
  animation: ['explanations', '动画'],
  video: ['editing, subtitles', '视频'],
  browser: ['book, order, forms', '浏览器'],
  computer: ['programs, screen', '操作电脑'],
  schedule: ['reminders, tasks', '定时任务'],
  files: ['PDF, Word, Excel, calendar, photos', '文件'],
  tavrin: ['this app, its settings', '设置'],
}

const moreToolsDef = functionTool(
  'more_tools',
  `Get more tools when the task needs them: ${Object.entries(groups)
    .map(([name, [use]]) => `${name} (${use})`)
    .join('; ')}.`,
  { names: { type: 'array', items: { type: 'string' } } },
  ['names'],
)

/** The button is called as the user sees it. */
const powerFirst = () =>
  `What is on the screen, the user shows with the camera button below the message box. For other programs the user first has to choose ${translate('「{0}」', translate('全力'))} in the thinking menu beside the send button, and a model that sees pictures: tell them.`

/** Most tools come by the user's words. This one is for wishes that no list of words foresees. */
export const moreTools: ToolFamily = {
  owns: name => name === 'more_tools',
  offer({ sub, isLocal, isOllama, request }) {
    if (sub || isLocal || isOllama) return null
    return {
      tools: [moreToolsDef],
      async run({ args }) {
        const names = [args.names]
          .flat()
          .filter(name => typeof name === 'string' && Object.hasOwn(groups, name)) as string[]
        const meta: LoadToolsMeta = {
          kind: 'tools',
          loaded: names.map(tool => ({ server: '', tool, title: translate(groups[tool]?.[1] ?? '') })),
        }
        if (names.length === 0)
          return { ok: false, text: `Error: name some of these: ${Object.keys(groups).join(', ')}.`, meta }
        const isLacking = names.includes('computer') && !request.power?.computer
        const others = names.filter(name => name !== 'tavrin' && !(isLacking && name === 'computer'))
        const texts = [
          names.includes('tavrin') && aboutApp(),
          isLacking && powerFirst(),
          others.length > 0 && 'What there is of them here is ready: call it now.',
        ]
        return { ok: true, text: texts.filter(Boolean).join('\n\n'), meta, tools: others }
      },
    }
  },
}
