// The declaration of `make_slides` is long. A turn pays for it only when it may be about slides.
import { anyOf, anyWord } from '../../shared/basics/any-of'
import type { Turn } from '../chat'

export const slidesIntentPattern = anyOf(
  /ppt|幻灯片|演示文稿|课件|汇报|答辩|组会|开题|宣讲|讲座|学术报告|会议报告|报告会|结题|中期检查|优青|杰青|基金申请/,
  /\b(slides?|deck)\b|presentation|keynote|beamer|powerpoint|journal club/,
  anyWord('slideshow, pitch, projector, seminar, lecture, 演示, 片子, 路演, 投屏'),
)

/** What people say of a PowerPoint file whose look they want. */
const templateIntentPattern = /模板|风格|样式|版式|配色|template|style/i

/** Whatever is drawn rather than painted. */
const diagramIntentPattern = anyOf(
  /示意图|框架图|架构图|流程图|技术路线图|思维导图|结构图|原理图|示图|画个图|画一张|画图|diagram|flowchart|schematic|mermaid|svg/,
  anyWord(
    'chart, graph, timeline, sketch, scatter, drawing, visualise, visualize, figure for, qr code, 图表, 柱状图, 折线图, 饼图, 插图, 导图, 家谱, 二维码, 画个',
  ),
)

/** Whether a turn has the slide tools: from its start, or since a skill asked for them. */
export function offersSlides({ request, question, mayChange, needs, media }: Turn): boolean {
  const hasTemplate = media.items.some(({ kind }) => kind === 'template')
  const wanted =
    needs.has('slides') ||
    slidesIntentPattern.test(question) ||
    !!request.decks?.length ||
    (hasTemplate && templateIntentPattern.test(question))
  return mayChange && wanted
}

export function offersFigures(turn: Turn): boolean {
  const hasFigure = turn.media.items.some(({ args }) => args)
  const wanted = hasFigure || diagramIntentPattern.test(turn.question) || turn.needs.has('figures')
  return offersSlides(turn) || (turn.mayChange && wanted)
}
