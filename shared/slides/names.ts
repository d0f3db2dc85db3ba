const _undertaking =
  /(?<!\p{L})([Pp]ro(ject|jekt|jet|yecto|getto|jeto|sjekt)|[Пп]роект) (?!Management|Office)["„“«']?\p{Lu}|^\p{Lu}\S* ([Pp]roject|[Tt]akeover)$/u
const _deal =
  /\b(acquisition|merger|take-?over|buy-?out|due diligence|übernahme|adquisición|aquisição|acquisizione|overname)\b|项目(?!管理|部|办)|收购|并购|併購|買収|プロジェクト|프로젝트|인수합병|مشروع|استحواذ|поглощени|слияни/iu

/** "Offer Owl Ltd" names whom it was made to. */
const _offer =
  /^(offer|proposal|angebot|offerte|proposition|propuesta|proposta|preventivo|oferta|tilbud|offert|tarjous|nabídka|предложение)(?!\p{L})|报价|報價|見積|제안서/iu

const _houseName =
  /公司|集团|集團|大学|大學|学院|医院|银行|研究[院所]|株式会社|회사|대학교|©|www\.|\p{L}\.(com|org|net|edu|eu|de|fr|es|it|nl|cn|jp|br)\b|\b(gmbh|ag|kg|inc|ltd|llc|plc|corp|s\.?a|s\.?l|s\.?p\.?a|sas|b\.?v|ab|oy|universi\p{L}+|institu\p{L}+|group|partners|foundation)\b/iu

/** As jane.doe@… has it. */
const _ownAddress = /\p{L}[._]\p{L}+@/u
/** Two or three names, as houses may have them, too, behind degrees such as "Prof. Dr. med." */
const person = /^(\p{L}{2,4}\. )*(\p{Lu}[\p{L}’'-]*\.? ){1,2}\p{Lu}[\p{L}’'-]+$|^[\u3400-\u9fff\uac00-\ud7af]{2,4}$/u
export const isPerson = (text: string) => person.test(text)

/** Two words with capitals may also name who listens, or the day. */
const gathering = /committee|board|council|commission|team|panel|club|school|meeting|conference|\b(day|week)\b/i

/** Also with a degree: "Jane Doe, MD". */
export const speaks = (line = '') =>
  isPerson(line.replace(/,? ?\b(M\.?D|Ph\.?D|MBA|MSc|Esq)\.?$/, '').trim()) && !gathering.test(line)
