import type { DeckSpec } from '../../../shared/slides/deck'
import { isPerson } from '../../../shared/slides/names'
import { event, isMeeting } from '../../../shared/slides/old-talk'
import {
  linesOfTalk,
  type TalkLines,
  withPageWords,
  withTalkLines,
  wordsBesideNumbers,
} from '../../../shared/slides/talk-lines'
import type { TemplateDesign, TemplateParts } from '../../../shared/slides/template'
import { given } from '../layouts/pieces/text'
import { dateIn, dateLike, inFigures } from '../layouts/values/dates'
import { languagesOf, type Talk, talkIn, talkOn } from '../layouts/values/talk'

interface Job {
  deck: DeckSpec
  template?: TemplateParts
}

/**
 * What the template's master writes about its talk on every slide is about the new one, and "Page" beside the number is
 * in its language. `talk`: what has become of those lines.
 */
export function withNewTalk<Given extends Job>(job: Given): Given & { talk?: TalkLines } {
  const { deck, template } = job
  if (!template) return job
  const language = languagesOf(deck).main
  const pages = newPageWords(template, language)
  const talk = { ...newLines(template, talkOf(deck), language), ...pages }
  if (Object.keys(talk).length === 0) return job
  const renewed = <Part extends { xml: string }>(part: Part) => ({ ...part, xml: withTalkLines(part.xml, talk) })
  const ofNewTalk = <Sheet extends TemplateDesign>(sheet: Sheet) => ({
    ...sheet,
    master: renewed(sheet.master),
    layouts: sheet.layouts.map(renewed),
  })
  const others = template.others.map(ofNewTalk)
  const spare = template.spare?.map(ofNewTalk)
  // All else that the old slides say tells what stands where.
  const slides = template.slides.map(slide => ({ ...slide, xml: withPageWords(slide.xml, pages) }))
  return { ...job, template: { ...ofNewTalk(template), others, spare, slides }, talk }
}

const sheetsOf = (template: TemplateParts) =>
  [template, ...template.others, ...(template.spare ?? [])].flatMap(({ master, layouts }) => [master, ...layouts])

/** Only those of masters and layouts: on a slide, several lines with numbers may be a table. */
function newLines(template: TemplateParts, talk: Talk, language: string): TalkLines {
  const lines = sheetsOf(template).flatMap(({ xml }) => linesOfTalk(xml))
  return Object.fromEntries(lines.map(line => [line, lineLike(line, talk, language)]))
}

function newPageWords(template: TemplateParts, language: string): TalkLines {
  const words = [...sheetsOf(template), ...template.slides].flatMap(({ xml }) => wordsBesideNumbers(xml))
  const own = words.map(word => [word, pageIn(language, word)] as const)
  return Object.fromEntries(own.flatMap(([word, ours]) => (ours === undefined ? [] : [[word, ours]])))
}

/** A footer that was asked for tells it best. */
function talkOf({ footer, slides }: DeckSpec): Talk {
  const lines = footer?.split(/ +[·|–—/] +/) ?? []
  const { speaker, occasion, date } = talkOn(slides)
  return lines.length > 1 ? talkIn(lines) : { speaker, occasion: occasion ?? footer, date }
}

/** As the old talk's line is written: with an initial, or a short date. What is much longer has no room there. */
function lineLike(old: string, { speaker = '', occasion = '', date = '' }: Talk, language: string): string {
  const day = dateIn(old) ?? /^\d{1,2}\P{L}\p{L}{3,}\P{L}\d{2,4}$/u.exec(old)?.[0]
  const fitting = (...texts: string[]) => texts.find(text => text && text.length <= 1.5 * old.length + 4) ?? ''
  if (day && /\p{L}{3}/u.test(old.replace(day, '')))
    return fitting(given(occasion, date).join(', '), withoutPlace(occasion), date)
  if (day) {
    const isLonger = date.length > 1.2 * old.length
    return dateLike(old, date, language) ?? (isLonger ? inFigures(date, language) : undefined) ?? date
  }
  // A year or a month alone may be that of a version.
  if (/\d{4}/.test(old) && !event.test(old) && !isMeeting(old)) return ''
  if (!isPerson(old)) return fitting(occasion, withoutPlace(occasion))
  const [first = '', ...names] = speaker.split(' ')
  return /^\p{Lu}\. /u.test(old) && names.length > 0 ? [`${first[0]}.`, ...names].join(' ') : speaker
}

const withoutPlace = (occasion: string) => occasion.split(/, | [–—|·] /)[0] ?? ''

/** "Page" and what programs write beside the number of a slide instead, in the order of their languages. */
const pageWords = {
  'en-US': 'Page Slide',
  'de-DE': 'Seite Folie',
  'fr-FR': 'Page Diapo',
  'es-ES': 'Página Diapositiva',
  'it-IT': 'Pagina Diapositiva',
  'pt-BR': 'Página Slide',
  'nl-NL': 'Pagina Dia',
  'pl-PL': 'Strona Slajd',
  'sv-SE': 'Sida Bild',
  'da-DK': 'Side Slide',
  'nb-NO': 'Side Lysbilde',
  'fi-FI': 'Sivu Dia',
  'cs-CZ': 'Strana Snímek',
  'sk-SK': 'Strana Snímka',
  'ro-RO': 'Pagina Slide',
  'tr-TR': 'Sayfa Slayt',
  'ru-RU': 'Страница Слайд',
  'uk-UA': 'Сторінка Слайд',
}
const known = Object.entries(pageWords).map(([language, words]) => ({ language, words: words.split(' ') }))

/** None where the word is right, or none of these. Where the language has no such word here, the number stands alone. */
function pageIn(language: string, word: string): string | undefined {
  const at = Math.max(...known.map(({ words }) => words.findIndex(one => one.toLowerCase() === word.toLowerCase())))
  const own = known.find(one => one.language === language)?.words[at] ?? ''
  if (at < 0 || own.toLowerCase() === word.toLowerCase()) return undefined
  return word === word.toUpperCase() ? own.toUpperCase() : word === word.toLowerCase() ? own.toLowerCase() : own
}
