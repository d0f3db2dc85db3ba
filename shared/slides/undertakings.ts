const undertaking =
  /(?<!\p{L})([Pp]ro(ject|jekt|jet|yecto|getto|jeto|sjekt)|[Пп]роект) (?!Management|Office)["„“«']?\p{Lu}|^\p{Lu}\S* ([Pp]roject|[Tt]akeover)$/u
const deal =
  /\b(acquisition|merger|take-?over|buy-?out|due diligence|übernahme|adquisición|aquisição|acquisizione|overname)\b|项目(?!管理|部|办)|收购|并购|併購|買収|プロジェクト|프로젝트|인수합병|مشروع|استحواذ|поглощени|слияни/iu

/** What many a talk has on each page, such as "Project Falcon" or whom a company is to buy. No house has it for good. */
export const namesUndertaking = (text: string) => undertaking.test(text) || deal.test(text)
