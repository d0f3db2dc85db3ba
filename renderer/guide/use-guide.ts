import { useEffect, useRef, useState } from 'react'
import { accountPresetId } from '../../shared/account/account'
import { randomId } from '../../shared/basics/random-id'
import type { ApiFormat } from '../../shared/models/providers'
import { updateSettings } from '../state'
import { enteredService } from './entered-service'
import { type CheckState, noCheck, ServiceCheck } from './service-check'
import { type AccountRoute, useAccountRoute } from './use-account-route'

export const guidePages = ['name', 'service', 'key', 'check', 'model', 'done'] as const
export type GuidePage = (typeof guidePages)[number]

/** What the user has entered so far. Only some of it is ever stored. */
export interface Answers {
  /** Preset of the chosen service. */
  service: string | null
  key: string
  address: string
  format: 'auto' | ApiFormat
  /** Address of the Ollama on this computer. */
  ollama: string
  model: string | null
}

export interface Guide {
  page: GuidePage
  /** Pages move forward or back. */
  way: 'forward' | 'back'
  /** The page is on its way out. */
  leaving: boolean
  finishing: boolean
  answers: Answers
  change(answers: Partial<Answers>): void
  check: CheckState
  account: AccountRoute
  goTo(page: GuidePage, service?: string): void
  /** From now on the window shows the empty chat. */
  finish(): void
}

const leaveMs = 210
const fadeMs = 300

export function useGuide(): Guide {
  const [page, setPage] = useState<GuidePage>('name')
  const [way, setWay] = useState<Guide['way']>('forward')
  const [leaving, setLeaving] = useState(false)
  const [finishing, setFinishing] = useState(false)
  const [ownId] = useState(() => randomId(12)) // of the service that the guide adds, whichever that becomes
  const [check, setCheck] = useState(noCheck)
  const [answers, setAnswers] = useState<Answers>({
    service: null,
    key: '',
    address: '',
    format: 'auto',
    ollama: 'http://localhost:11434',
    model: null,
  })
  const account = useAccountRoute(answers.service === accountPresetId)
  const running = useRef<ServiceCheck>(undefined)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])

  const leave = (next: Guide['way'], ms: number, then: () => void) => {
    if (leaving) return
    setWay(next)
    setLeaving(true)
    timer.current = setTimeout(then, ms)
  }
  const startCheck = (entered: Answers) => {
    running.current?.stop()
    const format = entered.format === 'auto' ? null : entered.format
    running.current = new ServiceCheck(enteredService(entered, ownId), format, setCheck)
    void running.current.run()
  }

  return {
    page,
    way,
    leaving,
    finishing,
    answers,
    change: fields => setAnswers(old => ({ ...old, ...fields })),
    check,
    account,
    goTo(next, service) {
      const forward = service !== undefined || guidePages.indexOf(next) > guidePages.indexOf(page)
      leave(forward ? 'forward' : 'back', leaveMs, () => {
        const entered = service === undefined ? answers : { ...answers, service }
        setAnswers(entered)
        setPage(next)
        setLeaving(false)
        if (next === 'check' && forward) startCheck(entered)
      })
    },
    finish() {
      if (leaving) return
      // With the focus on a button that disappears, a screen reader doesn't notice that the message box gets it then.
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
      setFinishing(true)
      leave('forward', fadeMs, () => updateSettings(settings => ({ ...settings, onboarded: true, introSeen: true })))
    },
  }
}
