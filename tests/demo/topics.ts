import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ChatBody } from '../services/model'

type Language = 'zh' | 'en'

/** What the demo's model can talk about: the word that asks for it, and the title of such a chat. */
const topics: Record<string, Record<Language, { word: string; title: string }>> = {
  formula: {
    zh: { word: '公式', title: '欧拉公式为什么成立' },
    en: { word: 'formula', title: 'Why Euler’s formula holds' },
  },
  table: { zh: { word: '表格', title: '四颗岩石行星' }, en: { word: 'table', title: 'The rocky planets' } },
  code: { zh: { word: '代码', title: '用筛法找素数' }, en: { word: 'code', title: 'Finding primes with a sieve' } },
  diagram: {
    zh: { word: '流程图', title: '一条消息走过的路' },
    en: { word: 'diagram', title: 'The way of a message' },
  },
  list: { zh: { word: '清单', title: '湖边露营带什么' }, en: { word: 'list', title: 'Packing for the lake' } },
  story: { zh: { word: '故事', title: '守灯人的账本' }, en: { word: 'story', title: 'The lighthouse ledgers' } },
  picture: { zh: { word: '图片', title: '黄昏的群山' }, en: { word: 'picture', title: 'Hills at dusk' } },
  video: { zh: { word: '视频', title: '流动的晚霞' }, en: { word: 'video', title: 'Drifting evening light' } },
  files: { zh: { word: '文件', title: '整理旅行计划' }, en: { word: 'files', title: 'Sorting out the trip' } },
  agents: {
    zh: { word: '子智能体', title: '怎么去湖边' },
    en: { word: 'sub-agents', title: 'How to get to the lake' },
  },
  slides: { zh: { word: '幻灯片', title: '岩石行星的幻灯片' }, en: { word: 'slides', title: 'A talk on the planets' } },
  memory: { zh: { word: '记住', title: '记住我的习惯' }, en: { word: 'remember', title: 'Something to remember' } },
  reminder: { zh: { word: '提醒我', title: '泡茶的提醒' }, en: { word: 'reminder', title: 'A reminder for the tea' } },
}

const welcome = {
  zh: '这是一个练习用的模型，就在你的电脑上，不需要密钥。它只会几样东西，说出其中一个词就行：',
  en: 'This is a practice model on your own computer, so no key is needed. It knows a few things only; name one of them:',
}

/** Topics whose tool a chat may lack, and how the user comes by it. */
const needs: Record<string, Record<Language | 'tool', string>> = {
  agents: {
    tool: 'agent',
    zh: '这个要用「全力」档：在输入框里的思考深度面板里换过去，再说一次。',
    en: 'This one needs “Full power”: choose it in the thinking panel of the message box, and ask again.',
  },
  files: {
    tool: 'list_directory',
    zh: '这个要先有文件夹：点输入框里的文件夹按钮，打开「files」，再说一次。',
    en: 'This one needs a folder: open “files” with the folder button of the message box, and ask again.',
  },
}

/** What the reminder brings back into its chat. */
const tea = {
  zh: { prompt: '告诉我茶泡好了。', answer: '茶泡好了。这条消息是到时间自己来的。' },
  en: { prompt: 'Tell me that the tea is ready.', answer: 'Your tea is ready. This message came by itself.' },
}

/** The script of the demo's answer, in the language of the question. */
export function demoAnswer(asked: string, { tools = [] }: ChatBody): string {
  const language = /\p{Script=Han}/u.test(asked) ? 'zh' : 'en'
  const isTitle = /^(请为下面这段对话|Give the conversation below)/.test(asked)
  const words = isTitle ? (/(?:用户：|User: )(.*)/.exec(asked)?.[1] ?? '') : asked
  const topic = Object.keys(topics).find(name => words.toLowerCase().includes(topics[name]?.[language].word ?? ''))
  if (isTitle) return `#say ${(topic && topics[topic]?.[language].title) || words.slice(0, 20)}`
  if (asked === tea[language].prompt) return `#say ${tea[language].answer}`
  const need = topic && needs[topic]
  if (need && !JSON.stringify(tools).includes(`"name":"${need.tool}"`)) return `#say ${need[language]}`
  if (topic) return readFileSync(join(import.meta.dirname, 'answers', `${topic}.${language}.md`), 'utf8')
  const list = Object.values(topics).map(names => `- ${names[language].word}`)
  return `#say ${welcome[language]}\n\n${list.join('\n')}`
}
