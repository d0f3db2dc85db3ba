// A theme's typefaces are often those that its program began with, while all words of the template are in the company's.
import { isChineseFace } from '../../../../../shared/slides/fonts'
import { footTypes, titleTypes } from '../../../../../shared/slides/own-layouts'
import type { SlideHabits, TemplateFaces } from '../../../../../shared/slides/template-frames'
import { sum } from '../../../layouts/pieces/geometry'
import type { TemplateLayout } from '../../layouts'
import type { DesignedSlide } from '../designed-slide'
import type { SlideWord } from '../slide-word'
import { firstWord, headingOf } from './headings'

/** Those in which a template writes its titles, and all else: by its layouts, and by the words on its slides. */
export function typefacesOf({ title, body, context }: TemplateLayout, slides: DesignedSlide[]): SlideHabits['faces'] {
  const written = slides.map(slide => ({ ...slide, words: slide.words.filter(({ ph }) => !footTypes.includes(ph)) }))
  const titles = written.flatMap(slide => headingOf(slide) ?? firstWord(slide.words) ?? [])
  const isOther = (word: SlideWord) => !titles.includes(word) && !titleTypes.includes(word.ph)
  const others = written.flatMap(({ words }) => words).filter(isOther)
  const { major, minor } = context.theme
  const [head, text] = [
    { ...major, ...given(title?.face) },
    { ...minor, ...given(body?.face) },
  ]
  return {
    head: { usual: head, written: facesIn(titles, head) },
    body: { usual: text, written: facesIn(others, text) },
  }
}

const given = (faces: TemplateFaces = {}) => Object.fromEntries(Object.entries(faces).filter(([, face]) => face))

const chinese = /[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]/
/** Digits among Chinese words, too, are written in the Latin typeface. */
const notChinese = /(?![\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af])[\p{L}\p{Nd}]/u

/** What every program begins with, or has its words pasted in, is no company's choice. */
const usual = /^(arial|calibri|aptos|times new roman|liberation|dejavu|等线|宋体|微软雅黑|simsun|microsoft yahei)/i
/** Nor are signs, and what people write by hand into a diagram. */
const signs = /dings|symbol|icon|awesome|emoji|comic|script|handwriting/i

const isEastAsian = (face: string) =>
  isChineseFace(face) ||
  /[^\0-\u024f]|meiryo|mincho|(yu|malgun|ms p?) ?gothic|gulim|batang|dotum|nanum|hiragino|cjk|kozuka|biz ud/i.test(face)

/** `own` is what the template says, and stays where its slides don't agree on another. */
function facesIn(words: SlideWord[], own: TemplateFaces): TemplateFaces {
  const seen = (script: 'latin' | 'ea', letter: RegExp) => {
    // Sentences tell more than the numbers and labels around them.
    const written = words.filter(({ text }) => letter.test(text))
    const lengthIn = (face?: string) =>
      sum(written.map(({ text, box }) => (!face || box.face?.[script] === face ? text.length : 0)))
    const faces = new Set(written.flatMap(({ box }) => box.face?.[script] ?? []))
    const most = [...faces].find(face => !signs.test(face) && lengthIn(face) > lengthIn() / 2)
    return most && (!usual.test(most) || !own[script] || usual.test(own[script])) ? most : own[script]
  }
  // Whose slides are in English may still have a face for Japanese on each word.
  const named = words.some(({ text }) => chinese.test(text)) ? undefined : seen('ea', notChinese)
  const ea = named && isEastAsian(named) ? named : seen('ea', chinese)
  return { ...own, latin: seen('latin', notChinese), ea, ...(ea !== own.ea && { jpan: ea, hang: ea }) }
}
