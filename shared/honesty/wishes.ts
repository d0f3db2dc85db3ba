import { anyOf } from '../any-of'
import { clausesOf } from './clauses'

const questions = anyOf(
  '什么|哪|谁|多少|怎么(?!样)|如何|解释',
  String.raw`^(and |but |so )?(how|why|what|which|who|where|when|is|are|was|do|does|did)\b|\bhow (to|much|many|do|does)\b|\bexplain\b`,
)
const politeOrders = /\b(can|could|would|will) (you|i|we)\b|能|可以|帮|[好行]吗/i

/** What the user wants done. Who asks how, or what something is, wants an answer. */
function ordersIn(question: string): string[] {
  return clausesOf(question).filter(
    clause => !questions.test(clause) && (!/[?？吗]$/.test(clause) || politeOrders.test(clause)),
  )
}

interface Wish {
  /** To make one. */
  made: RegExp
  /** To get or change one: that may also be said of a film to watch, or of the text on a poster. */
  wanted: RegExp
}

/** The last word of a thing tells what it is: "图片组件" and "photo printer" are no pictures. */
function wishFor(things: string, words: string): Wish {
  const isLast = '(?=$|[^一-龥]|[给送发吧用来当贴挂放并和要让介讲])'
  const texts = '(?!.{0,8}(文字|配文|文案|标题|标语|提示词|说明|脚本|代码|组件|功能|页面|网站|清单))'
  const links = 'of|for|from|about|at|with|in|into|on|to|that|which|where|like|please|and|by|showing'
  const thing = `\\b((?! (${links})\\b)[^.,!?\\n]){0,40} (${words})s?(?=$|[^\\w\\s'’]| (${links})\\b)`
  return {
    made: anyOf(
      `(生成|绘制|制作|设计|渲染|画|做)(?![的好完了过没]).{0,16}(${things})${isLast}`,
      `\\b(make|create|generate|design|draw|paint|render|animate)${thing}`,
    ),
    wanted: anyOf(
      `(拍|弄|剪|修|p|改|[来出要](?=[一两三几个张段点])).{0,16}(${things})${isLast}`,
      `(${things})${texts}.{0,12}(改|换|修|剪|抠|p|配|加[上个]|去[掉除水]|[做生合]成)(?![的好完了过没吗])${texts}`,
      `(\\b(want|need|get|edit|cut|trim|turn|add|into)|^((and|now|then) )?(an?|one|the same))${thing}`,
    ),
  }
}

const videos = '视频|短片|动画|镜头'
const videoWords = 'video|clip|animation'
const pictures = '图[片像标案]?|照片|海报|插画|头像|壁纸|封面|logo'
const pictureWords = 'image|picture|photo|poster|logo|illustration|icon|wallpaper|avatar|portrait|drawing'

const picture = wishFor(pictures, pictureWords)
const drawing = anyOf(
  picture.made,
  '画(?!.{0,8}重点)(?=[一个张只幅条出成两几些点座朵棵匹])|(^|[帮给]我|请)画(?![面质风中里的得上着过家像作好完]|.{0,8}重点)',
  String.raw`\b(draw|paint|sketch) (me |us )?(an?|the|my|our|some)\b(?! (\w+ )?(conclusion|comparison|parallel|distinction|line|lesson))`,
)

const wishes = { video: wishFor(videos, videoWords), image: { ...picture, made: drawing } }
const names = { video: anyOf(videos, videoWords), image: anyOf(pictures, '画', pictureWords) }
const onceMore = /再.{0,2}[来画做出试]|再.{0,2}一次|重新?[来画做试生]|try again|retry|regenerate|another|one more/i

/** Whether a message asks for a picture or video now. "Once more" asks for what the answer speaks of. */
export function wishIn(question: string, kind: 'image' | 'video', answer: string): keyof Wish | null {
  const orders = ordersIn(question)
  const { made, wanted } = wishes[kind]
  if (orders.some(order => made.test(order))) return 'made'
  const isWanted = orders.some(order => wanted.test(order) || (onceMore.test(order) && names[kind].test(answer)))
  return isWanted ? 'wanted' : null
}

export function givesOrder(question: string): boolean {
  return ordersIn(question).length > 0
}

const wordsForOthers = anyOf(
  '翻[译成]|译成|续写|扮演|总结|概括|润色|(写|讲|编).{0,20}(故事|小说|剧本|诗|歌词|日记|作文|信|邮件|对话)',
  String.raw`\b(translat|summar|proofread|rewrite|role-?play)`,
  String.raw`\b(write|tell|compose)\b.{0,40}\b(story|novel|poem|lyrics|diary|dialogue|letter|note|e-?mail|scene)`,
)

/** Who writes, translates or sums up says "I" for somebody else. */
export function ordersText(question: string): boolean {
  return clausesOf(question).some(clause => wordsForOthers.test(clause))
}
