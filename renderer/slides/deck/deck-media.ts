import { type DeckSpec, piecesOf } from '../../../shared/slides/deck'
import type { Size } from '../../../shared/slides/elements'
import { closePlayer } from '../../kit/silent-player'
import { firstEvent } from '../../kit/waiting'
import { bridge } from '../bridge'

export interface DeckMedia {
  images: string[]
  videos: string[]
  /** Sources, trimmed. */
  mermaid: string[]
}

/** What has to be looked at before a deck can be laid out, each once. Slides in HTML load their own pictures. */
export function collectDeckMedia(deck: DeckSpec): DeckMedia {
  const holders = [
    { image: deck.logo, background: deck.style?.backdrop },
    ...deck.slides.flatMap(slide => [slide, ...piecesOf(slide)]),
  ]
  function under(...names: string[]): string[] {
    const values = holders.flatMap(holder => names.map((name): unknown => Reflect.get(holder, name)))
    return [...new Set(values.flatMap(value => (typeof value === 'string' && value.trim()) || []))]
  }
  return { images: under('image', 'photo', 'background'), videos: under('video'), mermaid: under('mermaid') }
}

/** The sizes of a deck's media by address. What can't be read has the usual proportions of its kind. */
export async function mediaSizes({ images, videos }: DeckMedia): Promise<Map<string, Size>> {
  const sizes = new Map(await Promise.all(images.map(async address => [address, await imageSize(address)] as const)))
  for (const address of videos) sizes.set(address, await videoSize(address))
  return sizes
}

async function imageSize(address: string): Promise<Size> {
  const picture = new Image()
  picture.src = bridge().loadable(address)
  await firstEvent(picture, ['load', 'error'])
  return { w: picture.naturalWidth || 4, h: picture.naturalHeight || 3 }
}

async function videoSize(address: string): Promise<Size> {
  const video = Object.assign(document.createElement('video'), { muted: true, preload: 'metadata' })
  video.src = bridge().loadable(address)
  await firstEvent(video, ['loadedmetadata', 'error'], 15_000)
  const { videoWidth: w, videoHeight: h } = video
  closePlayer(video)
  return w && h ? { w, h } : { w: 16, h: 9 }
}
