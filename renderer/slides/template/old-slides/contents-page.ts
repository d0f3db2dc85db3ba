// Many Chinese templates have a page of their own for the contents of a talk: its heading on a panel at one side, the
// parts beside it.
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import { liesInside, overlapOf, rightOf, spanOf } from '../../layouts/pieces/geometry'
import type { DesignedSlide } from './designed-slide'
import { frameOf } from './example-frames'
import { isSidePanel } from './grounds/same-looks'
import type { SlideWord } from './slide-word'
import { drawnOn } from './untitled'
import { isContents } from './words/old-words'

/** None where the heading stands on a panel as on any other page. */
export function contentsFrame(slides: DesignedSlide[]): TemplateFrame | undefined {
  for (const slide of slides.filter(({ words }) => isContents(words))) {
    const { page } = slide.layout.context
    const ofLayout = slide.hidesLayout ? [] : drawnOn(slide.layout).flatMap(({ look }) => look ?? [])
    const panel = [...slide.looks, ...ofLayout].find(look => isSidePanel(look, page))?.box
    const isOn = ({ box }: SlideWord) => !!panel && overlapOf(box, panel).w > 0.5 * box.w
    const title = slide.words.filter(isOn).toSorted((a, b) => b.size - a.size)[0]
    const list = spanOf(slide.words.filter(word => !isOn(word)).map(({ box }) => box))
    if (!panel || !title || !list || list.w < 0.3 * page.w || list.h < 0.3 * page.h) continue
    const isLeft = panel.x <= 2
    const [from, to] = isLeft ? [list.x, page.w - 48] : [48, rightOf(list)]
    // What is drawn for each of the old parts goes with them.
    const looks = slide.looks.filter(({ box }) => !liesInside(box, list, 12))
    return {
      ...frameOf({ ...slide, looks }),
      role: 'content',
      title: { ...title.box, w: Math.min(title.box.w, rightOf(panel) - title.box.x - 16) },
      body: { ...list, x: from, w: to - from, y: list.y - 16, h: page.h - 2 * (list.y - 16) },
    }
  }
}
