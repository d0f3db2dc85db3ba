import { anyOf } from '../../../../shared/basics/any-of'
import type { MadeFile } from '../../../../shared/chat/chat'
import { fileKind } from '../../../../shared/formats/file-kinds'
import type { MediaIndex } from '../../../../shared/media/media-item'
import type { Turn } from '../../../chat'

/** Who says so wants a file, and not only an answer. */
export const fileIntentPattern = anyOf(
  /二维码|\bqr ?codes?\b/,
  /pdf|excel|docx?\b|xlsx?\b|csv|打印|文档|表格|[做写建].{0,10}网页|传单|海报|证书|试卷|请假条|收据|(委托|授权|承诺|通知|协议|聘)书|打出来|导出|要(盖.{0,2}章|签字)|工资条/,
  /word ?(版|文档|格式|的)|[用存成要发]个? ?word|\b(in|into|as|to|for|an?) (ms |microsoft )?word\b(?! (for|that|of|with|to)\b)|\bword (doc\w*|files?|version|format)\b/,
  /\bprint(?!\(| statement)(s|ed|er|able|out|ing)?\b|for the (fridge|wall|door|notice ?board)\b|spreadsheet|\b(leaflet|flyer|poster|invoice|receipt|worksheet|flash ?card|invitation|rota)s?\b/,
  /\b(make|create|need|design)\b.{0,30}\bcertificates?\b|\b(shrink|resize|compress)\b|\btoo (big|large|heavy) to\b|[做弄]小一?点|太大.{0,6}[发传]/,
  /(报名|签到|登记|价目|值[班日]|排班|课程|作息|考勤|申请|工资|对账|盘点)表|[给做弄]我?一?[个张份]表(?![现达情示演扬态])|[做弄][个份张].{0,12}(简历|卡|请柬|邀请函|奖状|清单|牌)|邀请函|奖状/,
  /\b(make|build|create|write)\b.{0,30}\b(web ?(page|site)|html)\b|\b(as|in) an? (\w+ )?(file|document)\b|文件(发|给)我|[做存]成.{0,6}文件/,
  /\d ?[km]b\b|(超过|大于|小于|低于|不到)\s*\d+ ?[km]b?(?![a-z])|证件照|\bjpe?g\b|压缩|\b(just|only) (the )?(\w+ )?page\b|第.{1,3}页.{0,4}(发|存|单独)|合并成|打个?包|\bzip\b/,
  /\b(my|our|google|phone|outlook) calendar\b|\bics\b|日历|日程|裁(?![判决员缝定])|\bcrop\b|\b(cut|pin) (\w+ )?(out|up)\b|\bpost (it|this|them)\b|\b(name|place) cards?\b/,
  /转正|旋转|\brotate\b|\bsideways\b|upside down|\b(won'?t|doesn'?t|refuses to) (take|accept|upload)\b|印刷|\bimprim(ir|er|e|o)\b|\b(aus)?drucken\b/,
)

/** Said of a photo that they sent. */
const photoIntent = /寸照|证件照|桌面|头像|wallpaper|desktop/i

/** Said of a Word file that they sent. */
const lookIntent = anyOf(
  /\b(bigger|larger|smaller|fonts?|spac(ed|ing)|margins?|headings?|indent\w*|fit (it )?(on|in)to? one page)\b/,
  /字体|字号|行距|缩进|页边距|排版|宋体|黑体|楷体|仿宋|小四|[放调]大|格式/,
)

/** Said of a PDF that they sent. */
const formIntent = /\b(fill(ed)?|complete|form)\b|填|表/i

/** The user sent a Word file, whose look changes by edits. */
export const hasOwnWordFile = ({ request: { documents = [] } }: Turn) =>
  documents.some(({ name }) => fileKind(name) === 'docx')

/** In an open folder, `write_file` does it. There, this tool only goes on with what it has made before. */
export function offersFiles(turn: Turn): boolean {
  if (!turn.mayChange) return false
  if (madeFilesOf(turn).length > 0) return true
  const { documents = [], templates = [], pdfs = [] } = turn.request
  // What is in a mail can be given out, and a deck changed.
  const holdsFiles = [...documents, ...templates].some(({ name }) => ['mail', 'pptx'].includes(fileKind(name) ?? ''))
  const hasPhoto = turn.media.items.some(({ kind, from }) => kind === 'image' && from === 'user')
  const isWanted =
    fileIntentPattern.test(turn.question) ||
    (hasPhoto && photoIntent.test(turn.question)) ||
    (pdfs.length > 0 && formIntent.test(turn.question)) ||
    (hasOwnWordFile(turn) && lookIntent.test(turn.question))
  return turn.roots.length === 0 && (holdsFiles || turn.needs.has('files') || isWanted)
}

/** A turn and its sub-agents have one media list, and so one list of files: no id is given twice. */
const lists = new WeakMap<MediaIndex, MadeFile[]>()

export function madeFilesOf({ request, media }: Turn): MadeFile[] {
  const files = lists.get(media) ?? (request.files ?? []).filter(({ id, src }) => /^w\d+$/.test(id) && Boolean(src))
  lists.set(media, files)
  return files
}
