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
import { fieldsOn, type TalkField } from '../../../shared/slides/title-block'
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
  const { template } = job
  if (!template) return job
  const { deck, fields } = inFields(job.deck, template)
  const language = languagesOf(deck).main
  const pages = newPageWords(template, language)
  const talk = { ...newLines(template, talkOf(deck), language), ...fields, ...pages }
  if (Object.keys(talk).length === 0) return { ...job, deck }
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
  return { ...job, deck, template: { ...ofNewTalk(template), others, spare, slides }, talk }
}

/**
 * Where each page has labels such as "Project" and "Presented to", the footer tells what goes there, part by part. What it
 * doesn't tell is the title of the talk, or the occasion that its cover names.
 */
function inFields(deck: DeckSpec, template: TemplateParts): { deck: DeckSpec; fields: TalkLines } {
  const all = fieldsOn(template.master.xml)
  const foot = all.find(({ isFoot }) => isFoot)
  const { title, footer = '', slides } = deck
  const parts = foot ? partsOf(footer) : []
  const { occasion = '' } = talkOn(slides)
  const saidIn = (field: TalkField) => {
    if (all.length > 1 && parts.length === all.length) return parts[all.indexOf(field)] ?? ''
    if (field === foot && footer) return footer
    return field.asks === 'title' ? title : occasion
  }
  const fields = all.flatMap(field => {
    const { lines, isFoot } = field
    const [first = '', ...others] = lines
    const whole = saidIn(field)
    const said = fittingFor(lines.join(' '), whole, withoutPlace(whole), whole.split(': ')[0])
    return isFoot ? [] : [[first, said], ...others.map(line => [line, ''])]
  })
  return { deck: foot ? { ...deck, footer: saidIn(foot) } : deck, fields: Object.fromEntries(fields) }
}

const partsOf = (footer: string) => footer.split(/ +[·|–—/] +/).filter(part => part.trim())

const sheetsOf = (template: TemplateParts) =>
  [template, ...template.others, ...(template.spare ?? [])].flatMap(({ master, layouts }) => [master, ...layouts])

/** Only those of masters and layouts: on a slide, several lines with numbers may be a table. */
function newLines(template: TemplateParts, talk: Talk, language: string): TalkLines {
  const lines = sheetsOf(template).flatMap(({ xml }) => linesOfTalk(xml))
  const newLine = ({ line, field }: (typeof lines)[number]) =>
    field ? (line === field.label ? line : '') : lineLike(line, talk, language)
  return Object.fromEntries(lines.map(one => [one.line, newLine(one)]))
}

function newPageWords(template: TemplateParts, language: string): TalkLines {
  const words = [...sheetsOf(template), ...template.slides].flatMap(({ xml }) => wordsBesideNumbers(xml))
  const own = words.map(word => [word, pageIn(language, word)] as const)
  return Object.fromEntries(own.flatMap(([word, ours]) => (ours === undefined ? [] : [[word, ours]])))
}

/** A footer that was asked for tells it best. */
function talkOf({ footer, slides }: DeckSpec): Talk {
  const lines = partsOf(footer ?? '')
  const { speaker, occasion, date } = talkOn(slides)
  return lines.length > 1 ? talkIn(lines) : { speaker, occasion: occasion ?? footer, date }
}

/** As the old talk's line is written: with an initial, or a short date. What is much longer has no room there. */
function lineLike(old: string, { speaker = '', occasion = '', date = '' }: Talk, language: string): string {
  const day = dateIn(old) ?? /^\d{1,2}\P{L}\p{L}{3,}\P{L}\d{2,4}$/u.exec(old)?.[0]
  const fitting = (...texts: string[]) => fittingFor(old, ...texts)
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

const fittingFor = (old: string, ...texts: (string | undefined)[]) =>
  texts.find(text => text && text.length <= 1.5 * old.length + 4) ?? ''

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
