// The declaration of `make_slides` is long. A turn pays for it only when it may be about slides.
import { anyOf } from '../../shared/basics/any-of'
import type { Turn } from '../chat'

export const slidesIntentPattern = anyOf(
  /ppt|幻灯片|演示(?!一下|如何|怎么|代码)|课件|汇报|述职|答辩|组会|班会|例会上|开题|宣讲|讲座|[做备要有场次个]演讲(?!稿)|路演|说课|公开课|竞聘|投[影屏](?!仪.{0,3}[不坏没])/,
  /学术报告|会议报告|报告会|结题|中期检查|优青|杰青|基金申请|[页张](的)?片子|片子.{0,2}[\d一二三四五六七八九十]+ ?[页张]|胶片/,
  /页.{0,12}(介绍|讲|报告|材料)|(介绍|讲|上课).{0,20}[\d一二三四五六七八九十]\s*(来|多)?页|[做讲备]个?.{0,8}分享(?!给)|(培训|展示)材料/,
  /\b(slides|slide ?(shows?|decks?)|(an?|my|our|the|this|no|pitch|sales) deck(?! of cards)|presentations?|powerpoint|pptx?|keynote|beamer|projector|journal club|pitch)\b/,
  /\b(make|need|create|add|design|prepare|title|opening|one|single|first|last|next)\b.{0,12} slide\b/,
  /\b(an?|my|our|next|short|minute) (\w+ )?(talk|lecture(?! notes)|seminar|workshop|webinar)\b|\b(thesis|phd|dissertation) defen[cs]e\b/,
  /\bpresent(ing)? (it|this|that|them|my|our|the|to)\b|\bpages? (for|about) .{0,30}\b(class|school|lesson|meeting|investors)\b/,
)

const templateIntentPattern = /模板|风格|样式|版式|配色|template|style/i

/** Whatever is drawn rather than painted. The tool is cheap, so the pattern is generous. */
const diagramIntentPattern = anyOf(
  /二维码|\bqr ?codes?\b/,
  /图表|插图|配图|作图|绘图|制图|图解|导图|示图|可视化|时间[线轴]|[族家]谱|[张幅个]图(?![书片])|(?<![计规笔刻策漫油国动])画(?![蛇面家廊质展册风师像])|绘制/,
  /(柱[状形]?|条形|折线|曲线|饼[状形]?|扇形|散点|雷达|直方|统计|趋势|热力|箱线|气泡|甘特|关系|树[状形]?|结构|架构|框架|流程|原理|示意)图/,
  /(路线|电路|平面|户型|布局|组织|鱼骨|韦恩|坐标|函数|受力|分布|对比|网络|拓扑|时序|状态|概念|循环)图/,
  /\b(charts?|graphs?|scatter|plot(s|ted|ting)?(?! of| twist)|diagrams?|figures?(?! out)|draw(n|s|ings?)?|sketch(es)?|flow ?charts?|schematics?)\b/,
  /\b(mermaid|svg|(mind|concept) ?maps?|infographics?|time ?lines?|histograms?|blueprints?|floor ?plans?|family trees?)\b/,
  /\b(make|do|create|design|want|need)\b.{0,12}\b(pics?|pictures?|images?|logos?|icons?|cartoons?|stickers?)\b(?! (bigger|smaller|brighter|darker))/,
  /[做弄]一?[个张].{0,12}(图片|头像|封面|图标|表情包|logo|早上好)/,
  /\b(visuali[sz]\w*|illustrat\w*|(decision|org\w*) (trees?|charts?)|venn|gantt|pie of|as an? (tree|map|graph))\b/,
)

/** Whether a turn has the slide tools: from its start, or since a skill asked for them. */
export function offersSlides({ request, question, mayChange, needs }: Turn): boolean {
  const wanted =
    needs.has('slides') ||
    slidesIntentPattern.test(question) ||
    !!request.decks?.length ||
    (!!request.templates?.length && templateIntentPattern.test(question))
  return mayChange && wanted
}

/** What people want of a photo that they send. Words, frames and other grounds are drawn. */
const photoIntentPattern = anyOf(
  /寸照|证件照|[白蓝红]底|黑白|水印|背景|清楚|清晰|[加写].{0,6}[字框]|抠|换个|表情包|拼|贺卡|封面|海报/,
  /\b(black and white|gr[ae]yscale|background|watermark|caption|collage|sticker|meme|frame)\b|\b(put|write|add)\b.{0,40}\bon (it|this|top)\b/,
)

const changesPhoto = ({ media, question }: Turn) =>
  photoIntentPattern.test(question) && media.items.some(({ kind, from }) => kind === 'image' && from === 'user')

export function offersFigures(turn: Turn): boolean {
  const hasFigure = turn.media.items.some(({ args }) => args)
  const wanted =
    hasFigure || changesPhoto(turn) || diagramIntentPattern.test(turn.question) || turn.needs.has('figures')
  return offersSlides(turn) || (turn.mayChange && wanted)
}
