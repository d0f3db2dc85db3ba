import { useEffect, useEffectEvent, useState } from 'react'
import { formatMoney, type PaymentOrder } from '../../../shared/account/account'
import { translate } from '../../../shared/texts/translate'
import { pause } from '../../kit/waiting'
import { cleanIpcError, ipcClient, showToast } from '../../state'

export type Payment =
  { phase: 'making' } | { phase: 'scan' | 'paid' | 'expired'; order: PaymentOrder } | { phase: 'failed'; error: string }

const pollMs = 2000
/** Who scanned in the last second still has to pay. */
const graceMs = 30_000
/** Time to see that it worked. */
const paidShownMs = 1800

/** One payment, from its order to its end. With `yuan` null it stands still where it is. */
export function usePayment(yuan: number | null, onDone: () => void): [payment: Payment, again: () => void] {
  const [payment, setPayment] = useState<Payment>({ phase: 'making' })
  const done = useEffectEvent(onDone)

  useEffect(() => {
    if (yuan === null) return
    const phase = new AbortController()
    const { signal } = phase
    const goOn = (next: Payment) => !signal.aborted && setPayment(next)
    if (payment.phase === 'making') void makeOrder(yuan).then(goOn)
    if (payment.phase === 'scan') void waitForPayment(payment.order, signal).then(goOn)
    if (payment.phase === 'paid') {
      showToast(translate('已充值 {0}', formatMoney(payment.order.amount)), 'success')
      void pause(paidShownMs).then(() => !signal.aborted && done())
    }
    return () => phase.abort()
  }, [yuan, payment])

  return [payment, () => setPayment({ phase: 'making' })]
}

function makeOrder(yuan: number): Promise<Payment> {
  return ipcClient.payCreate(yuan).then(
    order => ({ phase: 'scan', order }),
    error => ({ phase: 'failed', error: cleanIpcError(error) }),
  )
}

/** The service is asked before the clock: the computer may have slept while the order was paid. */
async function waitForPayment(order: PaymentOrder, signal: AbortSignal): Promise<Payment> {
  const clockFits = order.expiresAt > Date.now() // a fast one would end every order at once
  for (await pause(pollMs); !signal.aborted; await pause(pollMs)) {
    const answer = await ipcClient.payStatus(order.id).catch(() => null) // the next question may get through
    if (answer?.status === 'paid') return { phase: 'paid', order }
    if (answer?.status === 'closed' || (clockFits && Date.now() > order.expiresAt + graceMs)) break
  }
  return { phase: 'expired', order }
}
