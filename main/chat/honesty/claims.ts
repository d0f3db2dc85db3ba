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

/** What an answer claims of these. Null, too, when it holds its work itself: code, a table, or what the model has drawn. */
export function claimIn(answer: string, possible: Unmade[]): Unmade | null {
  if (/```|<svg|zivel-file:|\| *:?-{2}/.test(answer)) return null
  return possible.find(kind => claims[kind].test(answer)) ?? null
}
