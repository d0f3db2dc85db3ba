import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Language } from '../../shared/texts/translate'
import type { ChatBody } from '../services/model'
import { ownPrompts } from './own-prompts'

/** What the demo's model can talk about, each with a script in answers/: the words that ask for it, and such a chat's title. */
const topics: Record<string, { words: RegExp } & Record<Language, string>> = {
  agents: { words: /agent|智能体/, zh: '怎么去湖边', en: 'How to get to the lake' },
  slides: { words: /slide|deck|ppt|幻灯片/, zh: '岩石行星的幻灯片', en: 'A talk on the planets' },
  picture: { words: /picture|image|图片/, zh: '山间的湖', en: 'A lake between hills' },
  video: { words: /video|视频/, zh: '流动的晚霞', en: 'Drifting evening light' },
  files: { words: /\bfile|文件/, zh: '整理旅行计划', en: 'Sorting out the trip' },
  memory: { words: /remember|memory|记住|记忆/, zh: '记住我的习惯', en: 'Something to remember' },
  reminder: { words: /remind|提醒/, zh: '泡茶的提醒', en: 'A reminder for the tea' },
  formula: { words: /formula|公式/, zh: '欧拉公式为什么成立', en: 'Why Euler’s formula holds' },
  table: { words: /\btable|表格/, zh: '四颗岩石行星', en: 'The rocky planets' },
  code: { words: /\bcode|代码/, zh: '用筛法找素数', en: 'Finding primes with a sieve' },
  diagram: { words: /diagram|流程图/, zh: '一条消息走过的路', en: 'The way of a message' },
  list: { words: /\blist|清单/, zh: '湖边露营带什么', en: 'Packing for the lake' },
  story: { words: /\bstory|故事/, zh: '守灯人的账本', en: 'The lighthouse ledgers' },
}

/** In bytes. What is longer is a real question, and a script that shares a word with it would be a wrong answer. */
const longestRequest = 48

/** How the user comes by a topic's tool in a chat that lacks it. */
const needs: Record<string, Record<Language, string>> = {
  agents: {
    zh: '这个要用「全力」档：在输入框里的思考深度面板里换过去，再说一次。',
    en: 'This one needs “Full power”: choose it in the thinking panel of the message box, and ask again.',
  },
  files: {
    zh: '这个要先有文件夹：点输入框里的文件夹按钮，勾选「files」，再说一次。',
    en: 'This one needs a folder: tick “files” behind the folder button of the message box, and ask again.',
  },
}

/** Tools that a turn about something else lacks: a model asks for their group first. */
const groups: Record<string, string> = { slides: 'slides', reminder: 'schedule' }

/** The script of the demo's answer, in the language of the question. */
export function demoAnswer(asked: string, { tools = [], messages }: ChatBody): string {
  const language = /\p{Script=Han}/u.test(asked) ? 'zh' : 'en'
  if (/^(请为下面这段对话|Give the conversation below)/.test(asked)) return `#say ${titleFor(asked)}`
  const topic = topicOf(asked) ?? 'welcome'
  const script = ownPrompts.get(asked) ?? scriptOf(topic, language)
  const tool = /#call (\w+)/.exec(script)?.[1]
  const offers = (name: string) => JSON.stringify(tools).includes(`"name":"${name}"`)
  const group = groups[topic]
  const sinceAsked = messages.slice(messages.findLastIndex(({ role }) => role === 'user'))
  const hasFetched = JSON.stringify(sinceAsked).includes('"more_tools"')
  if (group && (hasFetched || (!offers(tool ?? '') && offers('more_tools')))) {
    return `#call more_tools {"names": ["${group}"]}\n\n#then\n\n${script}`
  }
  if (!tool || offers(tool)) return script
  return needs[topic] ? `#say ${needs[topic][language]}` : scriptOf('welcome', language)
}

export function scriptOf(topic: string, language: Language): string {
  return readFileSync(join(import.meta.dirname, 'answers', `${topic}.${language}.md`), 'utf8')
}

function topicOf(words: string): string | undefined {
  if (Buffer.byteLength(words) > longestRequest) return undefined
  return Object.keys(topics).find(name => topics[name]?.words.test(words.toLowerCase()))
}

function titleFor(request: string): string {
  const words = /(?:用户：|User: )(.*)/.exec(request)?.[1] ?? ''
  const language = /\p{Script=Han}/u.test(words) ? 'zh' : 'en'
  return topics[topicOf(words) ?? '']?.[language] ?? { zh: '演示里有什么', en: 'What the demo knows' }[language]
}
