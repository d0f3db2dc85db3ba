import { contrast, luminance } from '../../../shared/slides/colors'
import type { TemplateFrame, TemplateFrames, TemplateParts } from '../../../shared/slides/template'
import { pageColors } from './drawing/text'
import type { PartContext } from './drawing/theme'
import { chooseExamples, contentFrame, framesOfMasters, pageFrame } from './example-frames'
import { readExampleSlide, visibleShare } from './example-slide'
import { readLayouts, type TemplateLayout, underlay } from './layouts'

/** Finds a design for each role that a slide can have: on the template's own slides, else among its layouts. */
export function readTemplateFrames(parts: TemplateParts): TemplateFrames {
  const layouts = readLayouts(parts, parts.size)
  const roles = layoutRoles(layouts)
  const all = [...layouts, ...parts.others.flatMap(design => readLayouts(design, parts.size))]
  const layoutOf = (part: string) => all.find(layout => layout.part === part) ?? roles.content
  const slides = parts.slides.map(slide =>
    readExampleSlide(slide, { ...layoutOf(slide.layout), part: slide.layout || roles.content.part }),
  )
  const [examples, ofMasters] = [chooseExamples(slides), framesOfMasters(slides)]
  const page = (role: 'cover' | 'section' | 'end', layout?: TemplateLayout) =>
    (examples[role] && pageFrame(examples[role], role)) ?? (layout && layoutFrame(layout, role))
  // A master with a cover layout beside its content layouts is a whole design, whatever other masters there are.
  const content =
    (examples.content && contentFrame(examples.content)) ??
    (roles.cover ? undefined : ofMasters.content) ??
    layoutFrame(roles.content, 'content')
  const { context } = layoutOf(content.part)
  return {
    style: styleOf(content, context),
    fonts: { head: context.theme.major, body: context.theme.minor },
    content,
    cover: page('cover', roles.cover) ?? ofMasters.cover,
    section: page('section', roles.section),
    end: page('end'),
    blank: roles.blank && layoutFrame(roles.blank, 'blank'),
  }
}

function styleOf({ under, body }: TemplateFrame, context: PartContext): TemplateFrames['style'] {
  const usual = pageColors(context)
  const plain = under.find(element => element.name === 'Template Background' && element.t === 'rect')
  let [background, text] = [plain?.t === 'rect' ? plain.fill : usual.background, body?.color ?? usual.text]
  if (background && text && contrast(background, text) < 1.5) {
    // Either the words stand on a picture or shape, and panels mixed from the page's colour would hide them; or their
    // colour is wrong.
    if (under.some(element => element !== plain && element.t !== 'line' && visibleShare(element) > 0.5))
      background = opposite(text)
    else text = opposite(background)
  }
  const { accent1: accent, accent2 } = context.theme.scheme
  return definedOf({ background, text, accent, accent2 })
}

const opposite = (color: string) => (luminance(color) < 0.3 ? '#FFFFFF' : '#000000')

function layoutRoles(layouts: TemplateLayout[]) {
  const ofType = (...types: string[]) => layouts.find(({ type }) => types.includes(type))
  const content =
    ofType('obj', 'tx', 'twoObj', 'twoTxTwoObj') ??
    ofType('titleOnly') ??
    layouts.find(({ title, hasCtr, type }) => title && !hasCtr && type !== 'secHead') ??
    layouts[0]
  if (!content) throw new Error('the template has no slide layout')
  const cover = ofType('title') ?? layouts.find(({ hasCtr }) => hasCtr)
  return { content, cover: cover === content ? undefined : cover, section: ofType('secHead'), blank: ofType('blank') }
}

function layoutFrame(layout: TemplateLayout, role: TemplateFrame['role']): TemplateFrame {
  const { part, name, title, foot, num } = layout
  const body = role === 'cover' ? undefined : (layout.body ?? layout.masterBody)
  const sub = layout.sub ?? (role === 'section' ? layout.body : undefined)
  return { part, name, role, title, body, sub, foot, num, ...underlay(layout.bg, layout.deco) }
}

function definedOf<Fields extends object>(fields: Fields): Partial<Fields> {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Partial<Fields>
}
