/*
 * Gives the model a single tool, more_tools, with which it can ask for whole groups of tools in
 * the middle of a turn. `offer` narrows the table of groups to those that fit the turn, and the
 * declaration and `run` share that list, so a name that was not offered has no effect. `run` loads
 * nothing itself: it returns the wanted names in `tools`, and the runner of the call brings them
 * in. What needs no loading, or can't be used yet, is answered in the text.
 */
import { translate } from '../../../shared/texts/translate'
import type { LoadToolsMeta } from '../../../shared/tools/tool-cards'
import { functionTool } from '../../../shared/tools/tool-declaration'
import type { ToolFamily } from '../tool-family'
import type { Turn } from '../turn'
import { aboutApp } from './about-app'

interface Group {
  /** What the model reads of it. */
  use: string
  /** What the user sees. */
  title: string
  /** Whether this turn can have anything of it. */
  isHere(turn: Turn): boolean
}

const changes = ({ mayChange }: Turn) => mayChange
const isMain = ({ sub }: Turn) => !sub

/**
 * The keys are the words the model sends and also what goes back in `tools`, so renaming one
 * changes both ends.
 */
const groups: Record<string, Group> = {
  slides: { use: 'PowerPoint', title: '幻灯片', isHere: changes },
  figures: { use: 'charts, drawings; words, colours or frames on photos', title: '图表', isHere: changes },
  animation: { use: 'things that move', title: '动画', isHere: changes },
  video: { use: 'editing, subtitles', title: '视频', isHere: changes },
  browser: { use: 'book, order, forms, logins', title: '浏览器', isHere: changes },
  computer: { use: 'other programs, screen', title: '操作电脑', isHere: changes },
  schedule: {
    use: 'reminders, repeated tasks',
    title: '定时任务',
    isHere: ({ sub, isOllama, request }) => !sub && !isOllama && request.convId !== undefined,
  },
  tavrin: { use: 'this app, its settings', title: '设置', isHere: isMain },
}

const moreToolsDef = (names: string[]) =>
  functionTool(
    'more_tools',
    `Get more tools when the task needs them: ${names.map(name => `${name} (${groups[name]?.use})`).join('; ')}.`,
    { names: { type: 'array', items: { type: 'string' } } },
    ['names'],
  )

/** The button is called as the user sees it. */
const powerFirst = () =>
  `What is on the screen, the user shows with the camera button below the message box. For other programs the user first has to choose ${translate('「{0}」', translate('全力'))} in the thinking menu beside the send button, and a model that sees pictures: tell them.`

/** Most tools come by the user's words. This one is for wishes that no list of words foresees. */
export const moreTools: ToolFamily = {
  owns: name => name === 'more_tools',
  offer(turn) {
    const { isLocal, isOllama, request, roots } = turn
    // Small models hang where they have tools for a plain question.
    if ((isLocal || isOllama) && roots.length === 0 && !request.tools) return null
    const here = Object.keys(groups).filter(name => groups[name]?.isHere(turn))
    if (here.length === 0) return null
    return {
      tools: [moreToolsDef(here)],
      async run({ args }) {
        // A lone string counts as a list of one, and a missing `names` becomes [undefined], which
        // the filter drops. With slides on offer, both 'slides' and ['slides', 'nonsense'] give
        // ['slides'].
        const names = [args.names].flat().filter(name => here.includes(name as string)) as string[]
        const meta: LoadToolsMeta = {
          kind: 'tools',
          loaded: names.map(tool => ({ server: '', tool, title: translate(groups[tool]?.title ?? '') })),
        }
        if (names.length === 0) return { ok: false, text: `Error: name some of these: ${here.join(', ')}.`, meta }
        // Computer tools need the power setting and a model with vision. If either is missing, the
        // name is kept out of `others`, and the text says what the user has to choose. So
        // ['tavrin', 'computer'] without vision is answered with two texts and an empty `tools`.
        const isLacking = names.includes('computer') && !(request.power?.computer && request.vision)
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
