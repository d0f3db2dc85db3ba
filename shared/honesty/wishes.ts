import { anyOf } from '../basics/any-of'
import { clausesOf } from './clauses'

/** Who asks how, or what something is, wants an answer and nothing done. */
const questions =
  /什么|哪|谁|多少|怎么(?!样)|如何|解释|^(is|are|was|were|do|does|did|have|has|how|why|what|which|who|where)\b|\b(how to|explain)\b/i

export function givesOrder(question: string): boolean {
  return clausesOf(question).some(clause => !questions.test(clause))
}

/** The last word of a thing tells what it is: "图片组件" and "photo printer" are no pictures. */
function wishFor(things: string, words: string): RegExp {
  const isLast = '(?=$|[^一-龥]|[给送发吧用来当贴挂放并和要让介讲])'
  const texts = '(?!.{0,8}(文字|配文|文案|标题|标语|提示词|说明|脚本|代码|组件|功能|页面|网站|清单))'
  const verbs = 'make|create|generate|design|draw|paint|render|want|need|get|edit|cut|trim|turn|add|into'
  const links = 'of|for|from|about|at|with|in|into|on|to|that|which|where|like|please|and|by|showing'
  return anyOf(
    `(生成|绘制|制作|设计|渲染|[画做拍弄剪修改p]|[来出要](?=[一两三几个张段点]))(?![的好完了过没]).{0,16}(${things})${isLast}`,
    `(${things})${texts}.{0,12}([改换修剪抠p]|加[上个]|去[掉除水]|[做生合]成)(?![的好完了过没吗])${texts}`,
    `(\\b(${verbs})|^((and|now|then) )?(an?|one|the same))\\b((?! (${links})\\b)[^.,!?\\n]){0,40} (${words})s?(?=$|[^\\w\\s'’]| (${links})\\b)`,
  )
}

const videos = '视频|短片|动画|镜头'
const videoWords = 'video|clip|animation'
const pictures = '图[片像标案]?|照片|海报|插画|头像|壁纸|封面|logo'
const pictureWords = 'image|picture|photo|poster|logo|illustration|icon|wallpaper|avatar|portrait|drawing'

const wishes = {
  video: wishFor(videos, videoWords),
  image: anyOf(
    wishFor(pictures, pictureWords),
    '(^|[帮给]我|请|再)画(?![图面质风中里的得上着过家像作好完])|画[一个张只幅条出成两几些]',
    String.raw`\b(draw|paint|sketch) (me |us )?(an?|the|my|our|some)\b`,
  ),
}
const names = { video: anyOf(videos, videoWords), image: anyOf(pictures, '画', pictureWords) }
const onceMore = /再.{0,2}[来画做出试]|再.{0,2}一次|重新?[来画做试生]|try again|retry|regenerate|another|one more/i

/** Whether a message asks for a picture or video now. "Once more" asks for what the answer speaks of. */
export function asksFor(kind: 'image' | 'video', question: string, answer: string): boolean {
  const orders = clausesOf(question).filter(clause => !questions.test(clause))
  return orders.some(order => wishes[kind].test(order) || (onceMore.test(order) && names[kind].test(answer)))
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
