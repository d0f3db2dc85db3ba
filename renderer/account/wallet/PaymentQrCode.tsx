import { create } from 'qrcode'
import { useMemo } from 'react'
import { translate } from '../../../shared/texts/translate'

/** The white edge that scanners need, in modules. */
const margin = 4

/** Dark on white in every theme: not every camera reads it the other way round. */
export function PaymentQrCode({ text, size = 200 }: { text: string; size?: number }) {
  const { side, path } = useMemo(() => drawingOf(text), [text])
  return (
    <svg
      role="img"
      aria-label={translate('付款二维码')}
      data-text={text}
      width={size}
      height={size}
      viewBox={`0 0 ${side} ${side}`}
      shapeRendering="crispEdges"
    >
      <rect width={side} height={side} fill="#fff" />
      <path d={path} fill="#111" />
    </svg>
  )
}

function drawingOf(text: string): { side: number; path: string } {
  const { size, data } = create(text, { errorCorrectionLevel: 'M' }).modules
  const square = (index: number) => `M${(index % size) + margin} ${Math.floor(index / size) + margin}h1v1h-1z`
  return { side: size + 2 * margin, path: Array.from(data, (dark, index) => (dark ? square(index) : '')).join('') }
}
