/** What the thread runs that reads photos of iPhones: a large one takes seconds. */
import libheif from 'libheif-js/libheif-wasm/libheif-bundle.mjs'
import { workOn } from '../work-on'

interface PhotoPixels {
  /** RGBA */
  data: Uint8ClampedArray
  width: number
  height: number
}

function readPhoto(bytes: Uint8Array): Promise<PhotoPixels | null> {
  const { HeifDecoder } = libheif()
  const [photo] = new HeifDecoder().decode(bytes)
  if (!photo) throw new Error('no picture')
  const [width, height] = [photo.get_width(), photo.get_height()]
  const pixels: PhotoPixels = { data: new Uint8ClampedArray(width * height * 4), width, height }
  return new Promise(resolve => photo.display(pixels, resolve))
}

const works = { readPhoto }

export type PhotoWorks = typeof works

workOn(works)
