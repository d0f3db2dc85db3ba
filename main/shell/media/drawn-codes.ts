import { withQrCodes } from '../../../shared/basics/qr-code'

/** The pictures whose address begins with "qr:" become such codes. The encoder is only loaded for pages that have some. */
export async function withDrawnCodes(html: string): Promise<string> {
  if (!/\bsrc\s*=\s*["']qr:/i.test(html)) return html
  const { create } = await import('qrcode')
  return withQrCodes(html, text => create(text, { errorCorrectionLevel: 'M' }).modules)
}
