import { type RefObject, useEffect, useRef, useState } from 'react'
import { type AccountView, formatMoney, isEmail, type RelayModelInfo } from '../../shared/account'
import { translate } from '../../shared/texts/translate'
import { cleanIpcError, ipcClient, resyncAccountProvider, showToast, useStore } from '../state'

/** What is being asked of the account service. */
type AccountStep = 'send' | 'verify' | 'redeem'

interface AccountEntries {
  email: string
  /** Where the code went. */
  sentTo: string | null
  code: string
  /** Of a recharge card. */
  card: string
  error: string
}

/** The way through the guide with an account instead of a key. */
export interface AccountRoute extends AccountEntries {
  view: AccountView | null
  /** Null while they load. */
  models: RelayModelInfo[] | null
  step: AccountStep | null
  /** Seconds until another code can be sent. */
  wait: number
  codeField: RefObject<HTMLInputElement | null>
  /** What the user types. It also takes the last error away. */
  enter(entries: Partial<AccountEntries>): void
  send(to: string): void
  verify(code: string): void
  redeem(): void
}

export function useAccountRoute(chosen: boolean): AccountRoute {
  const view = useStore(state => state.account)
  const [entries, setEntries] = useState<AccountEntries>({ email: '', sentTo: null, code: '', card: '', error: '' })
  const [step, setStep] = useState<AccountStep | null>(null)
  const [nextCodeAt, setNextCodeAt] = useState(0)
  const codeField = useRef<HTMLInputElement>(null)
  const models = useAccountModels(chosen && view?.signedIn === true && view.billing?.open === true)
  const { sentTo, card } = entries

  const enter = (fields: Partial<AccountEntries>) => setEntries(old => ({ ...old, error: '', ...fields }))
  const take = async (next: AccountStep, work: () => Promise<void>) => {
    if (step) return
    setStep(next)
    enter({})
    try {
      await work()
    } catch (error) {
      enter({ error: cleanIpcError(error) })
      if (next === 'verify') setTimeout(() => codeField.current?.select(), 30) // once the field takes input again
    } finally {
      setStep(null)
    }
  }
  return {
    ...entries,
    view,
    models,
    step,
    wait: useSecondsUntil(nextCodeAt),
    codeField,
    enter,
    send(to) {
      const email = to.trim()
      if (!isEmail(email)) return enter({ error: translate('邮箱格式不对') })
      void take('send', async () => {
        const { resendIn } = await ipcClient.accountSend(email)
        setNextCodeAt(Date.now() + resendIn * 1000)
        enter({ sentTo: email, code: '' })
        setTimeout(() => codeField.current?.focus(), 60)
      })
    },
    verify(code) {
      if (sentTo === null || !/^\d{6}$/.test(code)) return
      void take('verify', async () => void (await ipcClient.accountVerify(sentTo, code)))
    },
    redeem() {
      if (!card.trim()) return
      void take('redeem', async () => {
        const { amount } = await ipcClient.accountRedeem(card)
        enter({ card: '' })
        showToast(translate('已充值 {0}', formatMoney(amount)), 'success')
      })
    },
  }
}

/** The account's models to chat with; empty when there are none for this user. */
function useAccountModels(wanted: boolean): RelayModelInfo[] | null {
  const [models, setModels] = useState<RelayModelInfo[] | null>(null)
  useEffect(() => {
    setModels(null)
    if (!wanted) return
    let current = true
    void resyncAccountProvider()
    ipcClient
      .accountModels()
      .then(({ open, models: all }) => (open ? all.filter(({ kind = 'chat' }) => kind === 'chat') : []))
      .catch(() => [])
      .then(found => current && setModels(found))
    return () => {
      current = false
    }
  }, [wanted])
  return models
}

function useSecondsUntil(time: number): number {
  const [now, setNow] = useState(Date.now)
  const waiting = time > now
  useEffect(() => {
    setNow(Date.now())
    if (!waiting) return
    const timer = setInterval(() => setNow(Date.now()), 250)
    return () => clearInterval(timer)
  }, [waiting])
  return Math.max(0, Math.ceil((time - now) / 1000))
}
