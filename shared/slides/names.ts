const undertaking =
  /(?<!\p{L})([Pp]ro(ject|jekt|jet|yecto|getto|jeto|sjekt)|[Пп]роект) (?!Management|Office)["„“«']?\p{Lu}|^\p{Lu}\S* ([Pp]roject|[Tt]akeover)$/u
const deal =
  /\b(acquisition|merger|take-?over|buy-?out|due diligence|übernahme|adquisición|aquisição|acquisizione|overname)\b|项目(?!管理|部|办)|收购|并购|併購|買収|プロジェクト|프로젝트|인수합병|مشروع|استحواذ|поглощени|слияни/iu

/** "Offer Owl Ltd" names whom it was made to. */
const offer =
  /^(offer|proposal|angebot|offerte|proposition|propuesta|proposta|preventivo|oferta|tilbud|offert|tarjous|nabídka|предложение)(?!\p{L})|报价|報價|見積|제안서/iu

/** What many a talk has on each page, such as "Project Falcon" or whom a company is to buy. No house has it for good. */
export const namesUndertaking = (text: string) => [undertaking, deal, offer].some(one => one.test(text))

const houseName =
  /公司|集团|集團|大学|大學|学院|医院|银行|研究[院所]|株式会社|회사|대학교|©|www\.|\p{L}\.(com|org|net|edu|eu|de|fr|es|it|nl|cn|jp|br)\b|\b(gmbh|ag|kg|inc|ltd|llc|plc|corp|s\.?a|s\.?l|s\.?p\.?a|sas|b\.?v|ab|oy|universi\p{L}+|institu\p{L}+|group|partners|foundation)\b/iu

/** It can be told from a person's by its form, by what the house is, or by its address. */
export const namesHouse = (text: string) => houseName.test(text) && !ownAddress.test(text)

/** As jane.doe@… has it. */
const ownAddress = /\p{L}[._]\p{L}+@/u
/** Two or three names, as houses may have them, too, behind degrees such as "Prof. Dr. med." */
const person = /^(\p{L}{2,4}\. )*(\p{Lu}[\p{L}’'-]*\.? ){1,2}\p{Lu}[\p{L}’'-]+$|^[\u3400-\u9fff\uac00-\ud7af]{2,4}$/u
export const isPerson = (text: string) => person.test(text)

/** Two words with capitals may also name who listens, or the day. */
const gathering = /committee|board|council|commission|team|panel|club|school|meeting|conference|\b(day|week)\b/i

/** Also with a degree: "Jane Doe, MD". */
export const speaks = (line = '') =>
  isPerson(line.replace(/,? ?\b(M\.?D|Ph\.?D|MBA|MSc|Esq)\.?$/, '').trim()) && !gathering.test(line)

/** Who gave a talk has a line on its cover, and may follow with a house: "Jane Doe, Owl Ltd". */
export function namesSpeaker(said: string, onCover: string[]): boolean {
  const [name = ''] = said.split(/\s*[,|·•–—]\s*|\s-\s/)
  return ownAddress.test(said) || (isPerson(name) && !namesHouse(name) && onCover.some(text => text.includes(name)))
}

/** Of a person's name, with or without what that person does behind it: what stands on a disc in place of a face. */
export function initialsOf(speaker: string): string {
  const [name = ''] = speaker.split(/[,\n·•|–—(]/)
  const names = name.split(/\s+/).filter(one => /^\p{L}/u.test(one) && !one.endsWith('.'))
  return [names[0], names.length > 1 ? names.at(-1) : undefined].map(one => [...(one ?? '')][0] ?? '').join('')
}

/** Of somebody who is named in one of these texts. */
export const areInitials = (said: string, texts: string[]) =>
  !!said && texts.some(text => text.includes(' ') && initialsOf(text) === said)
