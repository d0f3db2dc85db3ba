/** What we use of the decoder, which comes without types. */
declare module 'libheif-js/libheif-wasm/libheif-bundle.mjs' {
  interface Pixels {
    data: Uint8ClampedArray
    width: number
    height: number
  }
  interface Photo {
    get_width(): number
    get_height(): number
    /** Fills the pixels, as RGBA. */
    display(target: Pixels, done: (filled: Pixels | null) => void): void
  }
  export default function library(): { HeifDecoder: new () => { decode(file: Uint8Array): Photo[] } }
}
