import { escapeXml } from '../office/write-xml'

/** The white edge that scanners need, in modules. */
const margin = 4

/** A code as the encoder has it: row by row, 1 for a dark square. */
interface Modules {
  size: number
  data: Uint8Array
}

/** The dark squares, on a ground that is so many modules wide and high. */
export function qrDrawing({ size, data }: Modules): { side: number; path: string } {
  const square = (index: number) => `M${(index % size) + margin} ${Math.floor(index / size) + margin}h1v1h-1z`
  return { side: size + 2 * margin, path: Array.from(data, (dark, index) => (dark ? square(index) : '')).join('') }
}

/** What stands after "qr:" in the address of a picture becomes such a code: no model can draw one by itself. */
export function withQrCodes(html: string, encode: (text: string) => Modules): string {
  return html.replace(qrAddress, (_, start: string, quote: string, text: string) => {
    const { side, path } = qrDrawing(
      encode(text.replace(/&(amp|quot|#39);/g, (_, name) => ({ amp: '&', quot: '"' })[name as string] ?? "'")),
    )
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="300" viewBox="0 0 ${side} ${side}" shape-rendering="crispEdges"><path d="M0 0h${side}v${side}H0z" fill="#fff"/><path d="${path}"/></svg>`
    return `${start}${quote}data:image/svg+xml,${encodeURIComponent(svg)}${quote} alt="${escapeXml(text)}"`
  })
}

const qrAddress = /(\bsrc\s*=\s*)(["'])qr:([\s\S]*?)\2/gi
