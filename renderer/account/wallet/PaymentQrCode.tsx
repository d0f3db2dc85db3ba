import { create } from 'qrcode'
import { useMemo } from 'react'
import { qrDrawing } from '../../../shared/basics/qr-code'
import { translate } from '../../../shared/texts/translate'

/** Dark on white in every theme: not every camera reads it the other way round. */
export function PaymentQrCode({ text, size = 200 }: { text: string; size?: number }) {
  const { side, path } = useMemo(() => qrDrawing(create(text, { errorCorrectionLevel: 'M' }).modules), [text])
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
