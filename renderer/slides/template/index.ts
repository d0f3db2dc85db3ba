import type { TemplateFrames, TemplateParts } from '../../../shared/slides/template'

export function readTemplateFrames(_parts: TemplateParts): TemplateFrames {
  throw new Error('reading templates is not built yet')
}
