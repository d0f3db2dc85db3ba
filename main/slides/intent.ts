// The declaration of `make_slides` is long. A turn pays for it only when it may be about slides.
import { anyWord } from '../../shared/basics/any-of'
import type { Turn } from '../chat'

export const slidesIntentPattern = anyWord(
  'slides, slideshow, presentation, powerpoint, ppt, pptx, keynote, pitch, projector, seminar, lecture, 幻灯片, 演示, 课件, 片子, 汇报, 答辩, 路演, 宣讲, 投屏',
)

/** Whatever is drawn rather than painted. */
const diagramIntentPattern = anyWord(
  'chart, graph, diagram, flowchart, timeline, sketch, scatter, drawing, visualise, visualize, figure for, qr code, 图表, 柱状图, 折线图, 饼图, 流程图, 示意图, 插图, 导图, 家谱, 二维码, 画个',
)

/** Whether a turn has the slide tools: from its start, or since a skill asked for them. */
export function offersSlides({ request, question, mayChange, needs }: Turn): boolean {
  const wanted = needs.has('slides') || slidesIntentPattern.test(question) || !!request.decks?.length
  return mayChange && wanted
}

export function offersFigures(turn: Turn): boolean {
  const hasFigure = turn.media.items.some(({ args }) => args)
  const wanted = hasFigure || diagramIntentPattern.test(turn.question) || turn.needs.has('figures')
  return offersSlides(turn) || (turn.mayChange && wanted)
}
