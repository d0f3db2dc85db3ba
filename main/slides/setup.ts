import type { AttachmentStore, Program } from '../shell'
import { SlidesWindow } from './window/slides-window'

export interface Slides {
  window: SlidesWindow
  attachments: AttachmentStore
}

/** Opens nothing: the window comes with the first thing to draw. */
export function setup(program: Program): Slides {
  return { window: new SlidesWindow(program), attachments: program.attachments }
}
