import { useState } from 'react'
import { formatMoney } from '../../../shared/account/account'
import { translate } from '../../../shared/texts/translate'
import { useAction } from '../../content/use-action'
import { ipcClient, showToast } from '../../state'

/** Entering the code of a recharge card, for any form that draws it. The new balance comes as news of the account. */
export interface Redeeming {
  code: string
  busy: boolean
  error: string
  type(text: string): void
  redeem(): void
}

export function useRedeeming(): Redeeming {
  const [code, setCode] = useState('')
  const { busy, error, setError, run } = useAction()
  return {
    code,
    busy,
    error,
    type(text) {
      setCode(text)
      setError('')
    },
    redeem() {
      if (!code.trim()) return
      void run(async () => {
        const { amount } = await ipcClient.accountRedeem(code)
        setCode('')
        showToast(translate('已充值 {0}', formatMoney(amount)), 'success')
      })
    },
  }
}
