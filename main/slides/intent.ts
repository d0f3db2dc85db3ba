// The declaration of `make_slides` is long. A turn pays for it only when it may be about slides.
import type { Turn } from '../chat'

const slidesIntentPattern =
  /ppt|幻灯片|演示文稿|课件|汇报|答辩|组会|开题|宣讲|讲座|学术报告|会议报告|报告会|结题|中期检查|优青|杰青|基金申请|\b(slides?|deck)\b|presentation|keynote|beamer|powerpoint|journal club/i

const templateIntentPattern = /模板|风格|样式|版式|配色|template|style/i

const diagramIntentPattern =
  /示意图|框架图|架构图|流程图|技术路线图|思维导图|结构图|原理图|示图|画个图|画一张|画图|diagram|flowchart|schematic|mermaid|svg/i

/** Whether a turn has the slide tools: from its start, or since a skill asked for them. */
export function offersSlides({ request, question, mayChange, needs }: Turn): boolean {
  const wanted =
    needs.has('slides') ||
    slidesIntentPattern.test(question) ||
    !!request.decks?.length ||
    (!!request.templates?.length && templateIntentPattern.test(question))
  return mayChange && wanted
}

export function offersFigures(turn: Turn): boolean {
  return offersSlides(turn) || (turn.mayChange && diagramIntentPattern.test(turn.question))
}
