import type { TemplateFrame, TemplateFrames, TemplateParts } from '../../../shared/slides/template'
import { pageColors } from './drawing/text'
import { chooseExamples, contentFrame, pageFrame } from './example-frames'
import { readExampleSlide } from './example-slide'
import { readLayouts, type TemplateLayout, underlay } from './layouts'

/** Finds a design for each role that a slide can have: on the template's own slides, else among its layouts. */
export function readTemplateFrames(parts: TemplateParts): TemplateFrames {
  const layouts = readLayouts(parts, parts.size)
  const roles = layoutRoles(layouts)
  const all = [...layouts, ...parts.others.flatMap(design => readLayouts(design, parts.size))]
  const examples = chooseExamples(
    parts.slides.map(slide =>
      readExampleSlide(
        slide,
        all.find(({ part }) => part === slide.layout) ?? { ...roles.content, part: slide.layout || roles.content.part },
      ),
    ),
  )
  const page = (role: 'cover' | 'section' | 'end', layout?: TemplateLayout) =>
    (examples[role] && pageFrame(examples[role], role)) ?? (layout && layoutFrame(layout, role))
  const content = (examples.content && contentFrame(examples.content)) ?? layoutFrame(roles.content, 'content')
  const { theme } = roles.content.context
  const usual = pageColors(roles.content.context)
  const background = content.under.find(element => element.name === 'Template Background')
  return {
    style: definedOf({
      background: background?.t === 'rect' ? background.fill : usual.background,
      text: content.body?.color ?? usual.text,
      accent: theme.scheme.accent1,
      accent2: theme.scheme.accent2,
    }),
    fonts: { head: theme.major, body: theme.minor },
    content,
    cover: page('cover', roles.cover),
    section: page('section', roles.section),
    end: page('end'),
    blank: roles.blank && layoutFrame(roles.blank, 'blank'),
  }
}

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
