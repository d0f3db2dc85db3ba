// A theme's typefaces are often those that its program began with, while all words of the template are in the company's.
import type { TemplateFaces, TemplateFrames } from '../../../shared/slides/template'
import { firstWord, headingOf } from './example-frames'
import type { SlideWord } from './example-slide'
import type { TemplateLayout } from './layouts'
import type { DesignedSlide } from './own-looks'

/** Those in which a template writes its titles, and all else. */
export function typefacesOf(
  { title, body, context }: TemplateLayout,
  slides: DesignedSlide[],
): TemplateFrames['fonts'] {
  const titles = slides.flatMap(slide => headingOf(slide) ?? firstWord(slide.words) ?? [])
  const others = slides.flatMap(({ words }) => words).filter(word => !titles.includes(word))
  const { major, minor } = context.theme
  return {
    head: facesIn(titles, { ...major, ...given(title?.face) }),
    body: facesIn(others, { ...minor, ...given(body?.face) }),
  }
}

const given = (faces: TemplateFaces = {}) => Object.fromEntries(Object.entries(faces).filter(([, face]) => face))

const chinese = /[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]/
const notChinese = /(?![\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af])\p{L}/u

/** What every program begins with, or has its words pasted in, is no company's choice. */
const usual = /^(arial|calibri|aptos|times new roman|liberation|dejavu|等线|宋体|微软雅黑|simsun|microsoft yahei)/i
const signs = /dings|symbol|icon|awesome|emoji/i

/** `own` is what the template says, and stays where its slides don't agree on another. */
function facesIn(words: SlideWord[], own: TemplateFaces): TemplateFaces {
  const seen = (script: 'latin' | 'ea', letter: RegExp) => {
    const faces = words.flatMap(({ text, box }) => (letter.test(text) ? (box.face?.[script] ?? []) : []))
    const most = faces.find(face => !signs.test(face) && faces.filter(one => one === face).length > faces.length / 2)
    return most && (!usual.test(most) || !own[script] || usual.test(own[script])) ? most : own[script]
  }
  const ea = seen('ea', chinese)
  return { ...own, latin: seen('latin', notChinese), ea, ...(ea !== own.ea && { jpan: ea, hang: ea }) }
}
