/** What the thread runs that reads photos of iPhones: a large one takes seconds. */
import { parentPort, workerData } from 'node:worker_threads'
import libheif from 'libheif-js/libheif-wasm/libheif-bundle.mjs'

export interface PhotoPixels {
  /** RGBA */
  data: Uint8ClampedArray
  width: number
  height: number
}

const { HeifDecoder } = libheif()
const [photo] = new HeifDecoder().decode(workerData)
if (!photo) throw new Error('no picture')
const [width, height] = [photo.get_width(), photo.get_height()]
const pixels: PhotoPixels = { data: new Uint8ClampedArray(width * height * 4), width, height }
photo.display(pixels, filled => parentPort?.postMessage(filled))
