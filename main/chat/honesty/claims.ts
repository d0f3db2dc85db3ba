import { anyOf } from '../../../shared/basics/any-of'
import type { Unmade } from '../../../shared/chat/unmade'

const lately = '(已经?|刚刚?|又|也|都|成功|重新|[为帮给][你您])*'
const make = '(生成|制作|设计|[画做剪])'

function madeOne(things: string, words: string): RegExp {
  return anyOf(
    `(${things})${lately}${make}(好|完|成|出|失败)`,
    `((已经?|这是)${lately}${make}|${make}了)[^，。！？；：\\n]{0,16}(${things})`,
    String.raw`\bi(['’]ve| have)? (just )?(made|created|generated|drawn|drew|painted|designed|trimmed)\b[^.,!?\n]{0,40} (${words})s?\b`,
    String.raw`\bhere(['’]s| is| are) (your|the|another) ([\w-]+ ){0,2}(${words})s?[^\w\s]`,
    String.raw`\b(${words})s? (is|are|was|were|has been|have been) (now )?(ready|done|finished|made|created|generated)\b`,
    String.raw`\b(${words}) generation (has )?failed\b`,
  )
}

/** Plain words of having made, found or done something. Some are honest, so whoever finds them may only ask. */
const claims: Record<Unmade, RegExp> = {
  image: anyOf(
    madeOne(
      '图[片像标]|照片|海报|插[画图]|头像|壁纸|封面|logo',
      'image|picture|photo|poster|logo|illustration|icon|wallpaper|portrait|drawing',
    ),
    '(^|[已又])经?(重新)?画(好|完|出来)了',
  ),
  video: madeOne('视频|短片|动画', 'video|clip|animation'),
  search: anyOf(
    '(?<!没有?)(上网|联网|网上|网络|官网)(搜索?|检索|查询?|看)[了到过]',
    '根据.{0,6}(搜索|网上|网络).{0,4}(结果|信息|资料|消息)|搜索结果(显示|表明)',
    String.raw`\bi(['’]ve| have)? (just )?(searched|checked|looked|googled|did|done)\b[^.!?\n]{0,30}\b(web|online|internet)\b`,
    String.raw`\b(according to|based on) (the|my) (\w+ ){0,2}search\b`,
  ),
  computer: anyOf(
    '已经?[^，。！？；\\n]{0,12}(打开|点击|输入|保存|发送|关闭|切换)',
    String.raw`\bi(['’]ve| have)? (opened|clicked|typed|closed|saved|sent|pressed)\b`,
  ),
}

const [pictures, pictureWords] = [
  '图[片像]|张图|插[画图]|海报|头像|壁纸|照片|画作|封面',
  'image|picture|photo|poster|logo|illustration',
]
const [videos, videoWords] = ['视频|短片|影片|片子|动画', 'video|clip|animation']

/** A message that asks for a picture or a video, or for another try. */
const wish = anyOf(
  '画(?![面质风中里的得上着过家作好完])',
  `(生成|制作|设计|渲染|[做拍出来弄修改换剪])(?![的好完了过没]).{0,12}(图|logo|${pictures}|${videos})`,
  `(图|${pictures}|${videos}).{0,8}(生成|[做改换修p]成)(?![的好完了过没吗])`,
  '再([来画做出试]|生成|.{0,2}一次)|重([试画做来]|新[生做画])',
  String.raw`\b(draw|paint|make|create|generate|design|edit|render)\b.{0,24}\b(icon|wallpaper|${pictureWords}|${videoWords})`,
  String.raw`\b(try again|retry|redraw|regenerate|another (one|${pictureWords}|${videoWords}))\b`,
)

/** What is enough after such a message. The thing has to be what was made, and not its text or its plan. */
function madeAsWished(things: string, words: string): RegExp {
  const verb = '(生成|制作|设计|绘制|完成|[画做])'
  return anyOf(
    `(${things})((已|都|我|按|给|[为帮]你)[^没未不。！？\\n]{0,12})?${verb}(好|完|成功|出来)`,
    `(已经?|成功|顺利)([为帮给]你)?(重新)?${verb}[好出]?了?[^，。！？\\n]{0,10}(${things})(?![一-龥])`,
    String.raw`\b(here(['’]s| is| are)|(?<!\w )(generated|created|drawn|made)) (your|the|an?|some) (new )?(${words})s?\b(?!['’-]| (?!for|of|in|on|with|as|from|and|that|you)\w)`,
  )
}

const wished: Partial<typeof claims> = {
  image: madeAsWished(pictures, pictureWords),
  video: madeAsWished(videos, videoWords),
}

export function asksForMedia(message: string): boolean {
  return wish.test(message)
}

/**
 * What an answer claims of these. `isWished`: the user has asked for a picture or a video. Null, too, when the answer
 * holds its work itself: code, a table, or what the model has drawn.
 */
export function claimIn(answer: string, possible: Unmade[], isWished: boolean): Unmade | null {
  if (/```|<svg|zivel-file:|\| *:?-{2}/.test(answer)) return null
  return possible.find(kind => claims[kind].test(answer) || (isWished && wished[kind]?.test(answer))) ?? null
}
