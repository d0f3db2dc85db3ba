/*
 * Shows the dialog for one payment: the sum, the QR code, and a cover over the code. A yuan that
 * is not null opens it and lets usePayment make an order and ask for its state; null closes it and
 * stops the asking. The phase that usePayment returns decides on the code, the cover and the line
 * of text below.
 */
import { formatMoney, millionthsOf } from '../../../shared/account/account'
import { formatMinutesSeconds } from '../../../shared/media/media-time'
import { translate } from '../../../shared/texts/translate'
import { useClock } from '../../content/texts/clock'
import { Button } from '../../kit/Button'
import { DoneIcon, RetryIcon } from '../../kit/icons'
import { Modal } from '../../kit/layers/Modal'
import { ModalHead } from '../../kit/layers/ModalHead'
import { useLingerValue } from '../../kit/motion/use-linger'
import { PaymentQrCode } from './PaymentQrCode'
import { type Payment, usePayment } from './use-payment'
import './QrPaymentModal.css'

interface QrPaymentModalProps {
  /** Null: closed. */
  yuan: number | null
  /**
   * Called when the user closes the dialog, and by usePayment 1.8 seconds after a payment has
   * arrived. The dialog goes away only when the owner sets yuan to null in answer.
   */
  onClose(): void
}

/** Paying with the phone. Closing it only ends the waiting: an order that is paid later still counts. */
export function QrPaymentModal(props: QrPaymentModalProps) {
  return (
    <Modal className="pay-dialog" open={props.yuan !== null} onClose={props.onClose}>
      <PaymentSteps {...props} />
    </Modal>
  )
}

function PaymentSteps({ yuan, onClose }: QrPaymentModalProps) {
  // Calling again puts the phase back to 'making', which orders anew for the same sum. The phases
  // 'scan', 'paid' and 'expired' carry an order, so the code stays drawn beneath the cover in the
  // last two.
  const [payment, again] = usePayment(yuan, onClose)
  // Yuan turns null at the moment of closing, while the dialog may still be fading. The lingering
  // value keeps the last sum in sight instead of a zero.
  const shown = useLingerValue(yuan) ?? 0
  return (
    <>
      <ModalHead title={translate('支付宝扫码充值')} onClose={onClose} />
      <div className="modal-body">
        <b className="pay-sum num">{formatMoney(millionthsOf(shown))}</b>
        <div className="pay-code">
          {'order' in payment && <PaymentQrCode text={payment.order.qr} size={196} />}
          <div className="pay-cover" role="status">
            <Cover payment={payment} onAgain={again} />
          </div>
        </div>
        {payment.phase === 'scan' ? (
          <p>
            {translate('打开手机支付宝，扫一扫')}
            <TimeLeft until={payment.order.expiresAt} />
          </p>
        ) : (
          <p>{translate(payment.phase === 'paid' ? '充值成功，余额已更新' : '付款后余额自动到账')}</p>
        )}
      </div>
    </>
  )
}

/** What lies over the code whenever it is not to be scanned. */
function Cover({ payment, onAgain }: { payment: Payment; onAgain(): void }) {
  if (payment.phase === 'scan') return null
  if (payment.phase === 'making') return <span className="spin" />
  if (payment.phase === 'paid') {
    return (
      <>
        <DoneIcon weight="fill" />
        {translate('已到账')}
      </>
    )
  }
  // Only 'failed' and 'expired' get this far. Both offer a new order; a failure also brings its
  // own text.
  const failed = payment.phase === 'failed'
  return (
    <>
      {failed ? payment.error : translate('二维码已过期')}
      <Button size="sm" onClick={onAgain}>
        <RetryIcon />
        {translate(failed ? '重试' : '重新生成')}
      </Button>
    </>
  )
}

function TimeLeft({ until }: { until: number }) {
  // Rounded up, so 61,200 ms left count as 62 seconds and zero appears only at the expiry itself.
  // It then stays at zero, since the phase can still be 'scan' while usePayment waits out its 30
  // seconds of grace.
  const seconds = Math.max(0, Math.ceil((until - useClock(true)) / 1000))
  return <small className="num">{translate('{0} 内有效', formatMinutesSeconds(seconds))}</small>
}
