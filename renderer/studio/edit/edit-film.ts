import type { Film } from '../film'
import { createContext, type Size } from '../picture/canvas'
import type { ClipPictures } from '../picture/clip-pictures'
import { Compositor, type Scene } from '../picture/compositor'

/** Frames of an edit that follow each other, with all that is to be seen in them. */
export interface Stretch extends Omit<Scene, 'pictures'>, Pick<Film, 'fps' | 'frames' | 'looks'> {
  size: Size
}

export function filmOf(stretch: Stretch, pictures: ClipPictures, taken: Film['taken']): Film {
  const { size, fps, frames, looks } = stretch
  const compositor = new Compositor(createContext(size, { alpha: false }), { ...stretch, pictures })
  return { size, fps, frames, looks, draw: frame => compositor.draw(frame / fps), taken }
}
