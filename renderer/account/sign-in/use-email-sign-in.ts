import { type RefObject, useEffect, useRef, useState } from 'react'
import { isEmail } from '../../../shared/account/account'
import { translate } from '../../../shared/texts/translate'
import { useClock } from '../../content/texts/clock'
import { useAction } from '../../content/use-action'
import { ipcClient } from '../../state'

/** Signing in with a code from an e-mail, for any form that draws it. */
export interface EmailSignIn {
  email: string
  /** Where the code went. */
  sentTo: string | null
  code: string
  /** What is being asked of the service. */
  step: 'send' | 'verify' | null
  error: string
  /** Seconds until another code can be sent. */
  wait: number
  emailField: RefObject<HTMLInputElement | null>
  codeField: RefObject<HTMLInputElement | null>
  typeEmail(text: string): void
  /** The first code, or another one to the same address. */
  send(): void
  changeEmail(): void
  /** The sixth digit signs in. */
  typeCode(text: string): void
  verify(): void
}

export function useEmailSignIn(onSignedIn?: (isNew: boolean) => void): EmailSignIn {
  const [email, setEmail] = useState('')
  const [sentTo, setSentTo] = useState<string | null>(null)
  const [code, setCode] = useState('')
  const [step, setStep] = useState<'send' | 'verify'>('send')
  const [nextCodeAt, setNextCodeAt] = useState(0)
  const [emailField, goToEmail] = useField()
  const [codeField, goToCode] = useField({ typeOver: true })
  const { busy, error, setError, run } = useAction(() => (sentTo === null ? goToEmail() : goToCode()))

  const send = () =>
    run(async () => {
      const address = sentTo ?? email.trim()
      if (!isEmail(address)) throw new Error(translate('邮箱格式不对'))
      setStep('send')
      const { resendIn } = await ipcClient.accountSend(address)
      setNextCodeAt(Date.now() + resendIn * 1000)
      setSentTo(address)
      setCode('')
      goToCode()
    })
  const verify = (digits: string) => {
    if (sentTo === null || digits.length < 6) return
    void run(async () => {
      setStep('verify')
      const { isNew } = await ipcClient.accountVerify(sentTo, digits)
      onSignedIn?.(isNew)
    })
  }

  return {
    email,
    sentTo,
    code,
    step: busy ? step : null,
    error,
    wait: useSecondsUntil(nextCodeAt),
    emailField,
    codeField,
    typeEmail(text) {
      setEmail(text)
      setError('')
    },
    send,
    changeEmail() {
      setSentTo(null)
      setCode('')
      setError('')
      goToEmail()
    },
    typeCode(text) {
      const digits = text.normalize('NFKC').replace(/\D/g, '').slice(0, 6) // input methods type wide digits
      if (digits === code) return // a seventh digit must not cost another try
      setCode(digits)
      setError('')
      verify(digits)
    },
    verify: () => verify(code),
  }
}

/** A field, and the way to put the cursor into it once it is drawn. */
function useField({ typeOver = false } = {}): [RefObject<HTMLInputElement | null>, () => void] {
  const field = useRef<HTMLInputElement>(null)
  const [calls, setCalls] = useState(0)
  useEffect(() => {
    if (calls === 0) return
    field.current?.focus({ preventScroll: true })
    if (typeOver) field.current?.select()
  }, [calls, typeOver])
  return [field, () => setCalls(count => count + 1)]
}

function useSecondsUntil(time: number): number {
  const left = Math.max(0, Math.ceil((time - Date.now()) / 1000))
  useClock(left > 0, 250)
  return left
}
