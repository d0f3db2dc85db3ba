import { messageOf } from '../../../shared/basics/values'
import type { EncoderPlan } from '../codecs/encoder-plan'
import { FrameDecoder } from '../codecs/frame-decoder'
import type { VideoPart } from '../codecs/video-source'
import { encodeFilm, type Shots } from '../film'
import { ClipPictures } from '../picture/clip-pictures'
import type { ClipVisual, ImageVisual, PlacedClip, VideoVisual } from '../picture/timeline'
import { type FontFaceCopy, loadFaces } from '../words/fonts'
import { filmOf, type Stretch } from './edit-film'

/** A stretch of an edit as it is sent to a thread, with the pieces of the files that it needs. */
export interface ThreadOrder extends Omit<Stretch, 'placed'> {
  placed: (Omit<PlacedClip, 'visual'> & { visual: SentVisual })[]
  plan: EncoderPlan
  faces: FontFaceCopy[]
}

export type SentVisual = ImageVisual | (Omit<VideoVisual, 'open' | 'cut'> & { part: VideoPart })

/** One for each frame, and the last when all are done. */
export type ThreadAnswer = 'taken' | { shots: Shots } | { failure: string }

const answer = (message: ThreadAnswer) => postMessage(message)

/** Draws and encodes a stretch of an edit beside the page. */
addEventListener('message', async ({ data }: MessageEvent<ThreadOrder>) => {
  const placed = data.placed.map(clip => ({ ...clip, visual: visualOf(clip.visual) }))
  const pictures = new ClipPictures(placed)
  try {
    await loadFaces(data.faces)
    const film = filmOf({ ...data, placed }, pictures, () => answer('taken'))
    const shots = await encodeFilm(film, data.plan)
    if (pictures.unopened.size > 0) throw new Error('a clip could not be opened')
    answer({ shots })
  } catch (error) {
    answer({ failure: messageOf(error) })
  }
})

function visualOf(sent: SentVisual): ClipVisual {
  if (sent.kind === 'image') return sent
  const { part, ...visual } = sent
  const open = async () => {
    const source = await FrameDecoder.open(part.bytes, part.video)
    if (!source) throw new Error('it cannot be decoded here')
    return source
  }
  return { ...visual, open }
}
