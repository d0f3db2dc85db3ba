// What the words of an old slide tell of: the house whose template it is, or the one talk that was given with it.
import type { Box, Size } from '../../../../../shared/slides/elements'
import { namesHouse, namesUndertaking } from '../../../../../shared/slides/names'
import { event, isMeeting, isSecret } from '../../../../../shared/slides/old-talk'
import type { TemplateParts } from '../../../../../shared/slides/template'
import { bottomOf } from '../../../layouts/pieces/geometry'

/** Dates, versions and whom a talk was for. */
const passing =
  /^(client|customer|mandant(in)?|kund(e|in)|cliente|klient|opdrachtgever|客[户戶]) ?[:：]|\p{Nd}|[〇零一二三四五六七八九]{4}|(prepared|proposal|offer) for |(angebot|erstellt) für |(proposition|offre) pour |propuesta para /iu
/** Who spoke: "University · A. Novak". */
const speaker = /(^|[·|,–]\s*)\p{Lu}\.\s?\p{Lu}\p{Ll}+$/u
export const spokenBy =
  /(presented|prepared|created) by|(vorgestellt|präsentiert|erstellt) von|(présenté|préparé|réalisé) par|(presentado|preparado|apresentado) por|(presentato|preparato) da|\b(speaker|presenter|referent(in)?|author|autor(in)?|auteur|relatore|ponente):|докладчик|汇报人|匯報人|报告人|報告人|主讲|主講|発表者|발표자/i
/** What the company's own year of birth stands in, or that of its rights. */
const founded =
  /(©|\(c\)|copyright) ?\d{4}( ?[–-] ?\d{4})?|\b1[5-9]\d\d\b|(since|seit|depuis|desde|sinds|sedan|dal|est\.?|founded|gegründet) (en |in |im jahr )?\d{4}/gi
/** An authority counts its offices, and a station has its number for good. */
const countedOffice =
  /(?<!\p{L})((haupt|bau)?amt|referat|dezernat|fachbereich|fachdienst|sachgebiet|abteilung|department|division|district|studio|radio|channel|distrito|distretto|municipio|wydział|odbor|отдел) (\p{Lu}{1,2} ?)?\d{1,3}(?![\p{L}\p{N}.,/])/giu
/** "Spring Sales Conference" or "Leaders' Day", but not "Summit Partners". */
const namesEvent = new RegExp(
  `.(?:${event.source}|\\bdays?)$|^(journées?|jornadas?|giornat[ae]) (des?|d['’]|del|di|da) `,
  'i',
)

/** What a template says where words are to go. */
const sample =
  /lorem|ipsum|click|\b(add|enter|insert|type) (your|the|a|related|relevant|title|text|words)\b|title words|your (title|text|name|logo)|text here|subtitle|untertitel|sous-titre|subtítulo|点击|单击|输入|添加|标题/i

/** A place that waits for the title of the talk. */
const titleHere =
  /\b(presentation|document|deck) (title|name)\b|\btitle of (the |this |your )?presentation|präsentationstitel|titel (der präsentation|van de presentatie)|titre de (la|votre) présentation|título (de la presentación|da apresentação)|titolo della presentazione|presentationens (titel|namn)|tytuł prezentacji|(название|тема) презентации|(назва|тема) презентації|(τίτλος|θέμα) (της )?παρουσίασης|(titlul|numele) prezentării|(název|téma) prezentace|(názov|téma) prezentácie|(az )?(előadás|prezentáció) (címe|neve|témája)|naslov prezentacije|presentasjonens (tittel|navn)|præsentationens (titel|navn)|(esityksen|esitelmän) (otsikko|nimi|aihe)|(sunumun?|sunu) (başlığı|adı|konusu)|(tiêu đề|tên) bài (trình bày|thuyết trình)|judul presentasi|عنوان العرض|(כותרת|שם|נושא) המצגת|演示文稿标题|(프레젠테이션|발표) (제목|주제)|プレゼンテーションの?タイトル/i

/** What kind of talk was given: the next one may be of another. */
const kindOfTalk =
  /(?<!\p{L})(presentation|präsentation|présentation|presentación|presentazione|apresentação|presentatie|prezentacja|презентация)(?!\p{L})/iu

/** What programs write into an empty place for the footer. */
const emptyFooter =
  /^<.*>$|^(footer|fu(ß|ss)zeile|pied de page|pie de página|piè di pagina|rodapé|voettekst|bunntekst|sidfot|sidefod|stopka|zápatí|élőláb|нижний колонтитул|页脚|頁尾|フッター|바닥글)$/i

/** What a designer writes where others are to say what their talk is about. */
const aboutTalk =
  /^((thema|titel|anlass|vortrag|name|datum|ort|abteilung|referent(in)?|topic|title|subject|event|occasion|author|date|place|department|sujet|titre|événement|auteur|lieu|service|tema|asunto|título|evento|ocasión|autor(e)?|fecha|lugar|departamento|titolo|oggetto|data|luogo|onderwerp|gelegenheid|datum|emne|anledning|ämne|tillfälle|aihe|tilaisuus|temat|wydarzenie|téma|тема|событие|主题|主題|标题|日期|部门|テーマ|주제)([ ,/|·•–-]+((or|and|oder|und|ou|et|o|y|e|of|en|eller|och|og|tai|ja|lub|i|nebo|или|и) )?|$))+$/i

const credits =
  /creative commons|\bcc[ -]by\b|licen[sc]ed under|slidesgo|freepik|flaticon|template (was )?(created|designed|made) by/i

/** Whose work the template is, and what may be done with it. */
export const isCredits = (text: string) => credits.test(text)

const contentsWords = /目录|contents|outline|agenda/i
/** What a page of contents is headed with: these words stand elsewhere, too. */
const contentsHeading =
  /^(目\s*[次錄录]|목\s*차|차\s*례|inhalt|sommaire|sommario|[ií]ndice|inhoud|innhold|indhold|innehåll|sisältö|spis treści|obsah|tartalom|içindekiler|περιεχόμενα|содержание|съдържание|зміст|mục lục|daftar isi|สารบัญ|المحتويات|תוכן עניינים)$/i

export const isContents = (words: { text: string }[]) =>
  words.some(({ text }) => contentsWords.test(text) || contentsHeading.test(text.trim()))

/** However chapters are counted. */
export const sectionNumber =
  /^([Ⅰ-ⅿ]|[IVX]{1,4}|(part|chapter|section)?\s*0?\d{1,2}|第\s*[\d一二三四五六七八九十]{1,3}\s*(部分|章|节|篇)|[一二三四五六七八九十壹贰叁肆伍陆柒捌玖拾]{1,2})$/i

/** Above all else on a cover: the house's name, perhaps with what it stands for. */
export const isHouseMark = (text: string, box: Box, page: Size) =>
  bottomOf(box) < 0.2 * page.h && text.length <= 120 && namesHouse(text) && !isOfOneTalk(text.slice(0, 60))

/** However its letters are spaced. */
export function isOneOfNames(text: string, names: string[] = []): boolean {
  const lettersOf = (said: string) => said.replace(/\s/g, '')
  return names.some(name => lettersOf(name) === lettersOf(text))
}

/** One word in capitals. Where no other name returns, it is the company's and no title of a talk. */
export const wordmark = /^\p{Lu}{3,}$/u

/** Initials in a ring or on a plate. */
export const monogram = /^\p{Lu}{1,3}$/u

/** The house's own words, which a master or layout has in its place for the footer. */
export function standingFooter(text: string): string | undefined {
  const isOfTalk = isOfOneTalk(text) || aboutTalk.test(text) || (namesEvent.test(text) && !namesHouse(text))
  if (!text || emptyFooter.test(text) || isOfTalk) return undefined
  const parts = text.split(/\s+(?=[|·•–—]\s)/)
  const own = parts.filter(part => !kindOfTalk.test(part) || namesHouse(part))
  return own.length === parts.length ? text : own.join(' ').replace(/^[|·•–—]\s+/, '') || undefined
}

/** Typed there by hand, it is the house's name for sure, and not what the old talk was called. */
export const isHouseAtFoot = (text: string) => !!standingFooter(text) && (wordmark.test(text) || namesHouse(text))

/** All slides name their talk at the foot: what their layouts have there was only to be written over. */
export function nameTalkAtFoot({ slides, layouts }: Pick<TemplateParts, 'slides' | 'layouts'>): boolean {
  const said = slides.flatMap(({ xml }) => wordsAtFoot(xml) || [])
  const [first = ''] = said
  const [title = '', below = ''] = [/<p:ph [^<>]*type="(ctrT|t)itle"/, /<p:ph [^<>]*type="subTitle"/].map(type =>
    wordsIn(slides[0]?.xml ?? '', type),
  )
  if (!first) return layouts.some(({ xml }) => isUnseenTitle(wordsAtFoot(xml), title, below))
  const isOfTalk =
    standingFooter(first) === undefined ||
    isMeeting(first) ||
    namesTalk(first, title) ||
    isLikeTitle(first, title, [below])
  return said.length > 2 && said.every(text => text === first) && isOfTalk
}

/** "Apply to all" wrote it into the layouts, though no slide shows it. A single word may be the house's name. */
const isUnseenTitle = (foot: string, title: string, below: string) =>
  foot.includes(' ') && !namesHouse(foot) && (title.includes(foot) || isLikeTitle(foot, title, [below]))

/** What a slide has in its place for the footer. */
export const wordsAtFoot = (slide: string) => wordsIn(slide, /<p:ph [^<>]*type="ftr"/)

function wordsIn(slide: string, type: RegExp): string {
  const [place = ''] = slide.split('<p:sp>').filter(shape => type.test(shape))
  // Where a line ends, no space stands between two words.
  const texts = place.matchAll(/<a:t>([^<]*)|<a:br\b|<\/a:p>/g)
  return [...texts]
    .map(([, text = ' ']) => text)
    .join('')
    .trim()
}

/**
 * "Pilot results" or "Home care pilot" under "Results of the home care pilot", but not a name in it: "Owl Valley Trust".
 * `below`: the cover's other lines, from which some of the words may come, as of "Report on the pilot".
 */
export function isLikeTitle(line: string, title: string, below: string[] = []): boolean {
  const wordsOf = (text: string): string[] => text.toLowerCase().match(/\p{L}{4,}/gu) ?? []
  const [own, ofTitle] = [wordsOf(line), wordsOf(title)]
  const isWhollyIn = (words: string[]) => own.every(word => words.includes(word))
  const isNamed = title.includes(line) && !/\s\p{Ll}{4,}/u.test(line)
  const isLine = below.some(other => isWhollyIn(wordsOf(other)))
  const isOfBoth = own.some(word => ofTitle.includes(word)) && isWhollyIn([...ofTitle, ...below.flatMap(wordsOf)])
  return own.length > 1 && isOfBoth && !isNamed && !isLine && !namesHouse(line)
}

/** Within a line, a longer title may lack its articles and its breaks: "Owl Ltd. Wedding of Ann and Tom". */
export function namesTalk(line: string, title: string): boolean {
  const lettersOf = (text: string) => text.toLowerCase().replace(/\b(the|an?)\b|[^\p{L}\p{N}]/gu, '')
  const own = lettersOf(title.replace(/^\p{L}{1,3}\s+/u, ''))
  return line.includes(title) || (own.length >= 10 && lettersOf(line).includes(own))
}

export function isOfOneTalk(text: string): boolean {
  return (
    text.length > (/©|copyright/i.test(text) || isSecret(text) ? 100 : 60) ||
    sample.test(text) ||
    titleHere.test(text) ||
    speaker.test(text) ||
    spokenBy.test(text) ||
    namesUndertaking(text) ||
    passing.test(text.replace(founded, '').replace(countedOffice, ''))
  )
}
