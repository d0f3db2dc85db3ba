import type { Align, VerticalAlign } from './deck'
import type { Box, Capitals, SlideElement, TemplateCopy, TextPara } from './elements'
import type { OwnGround } from './own-ground'

/** The designs found in a template: one for each role that a slide can have. */
export interface TemplateFrames {
  fonts: { head: TemplateFaces; body: TemplateFaces }
  content: TemplateFrame
  /** The page for content of each master. */
  others?: TemplateFrame[]
  cover?: TemplateFrame
  section?: TemplateFrame
  blank?: TemplateFrame
  end?: TemplateFrame
}

export interface TemplateFaces {
  latin?: string
  ea?: string
  /** For Japanese, for Korean, and for Arabic or Hebrew, where the template has others for these. */
  jpan?: string
  hang?: string
  cs?: string
}

export interface TemplateFrame {
  /** Path of the layout that a slide in this frame is bound to, and that layout's name. */
  part: string
  name: string
  role: 'cover' | 'content' | 'section' | 'end' | 'blank'
  title?: FrameBox
  /** Where other pages have their titles, if this one's stands in the room for content. */
  heading?: FrameBox
  body?: FrameBox
  /** Subtitle, footer, day, slide number, number of a section. */
  sub?: FrameBox
  foot?: FrameBox
  date?: FrameBox
  num?: FrameBox
  mark?: FrameBox
  /** Background, then decorations. All carry `tpl`. */
  under: SlideElement[]
  /** As it is seen where its words stand. */
  ground?: OwnGround
  /** The frame was taken from one of the template's own slides. */
  copy?: TemplateCopy
}

/** A place for words, in points and inside its insets, with the look that they inherit there. */
export interface FrameBox extends Box {
  size?: number
  color?: string
  typeface?: string
  bold?: boolean
  italic?: boolean
  caps?: Capitals
  align?: Align
  anchor?: VerticalAlign
  /** Before each point of a list. */
  mark?: Pick<TextPara, 'mark' | 'markColor'>
  /** What it is filled with, and shows only with its words. */
  plate?: SlideElement
}
