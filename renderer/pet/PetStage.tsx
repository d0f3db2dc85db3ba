import { memo, useEffect, useEffectEvent, useRef, useState } from 'react'
import { activeVariant, type MessageVariant } from '../../shared/chat/conversation'
import { everyWhileSeen } from '../kit/every-while-seen'
import { isReducedMotion } from '../kit/motion/motion'
import { currentConversation, getStoreState, type RendererState, useStore } from '../state'
import { DeskPet } from './desk-pet'
import { type PetParts, petPartNames } from './drawing'
import { PetLayers, petStageHeight } from './PetLayers'
import { petRig } from './rig'
import { isFieldPushedDown, isOverText, roomForPet } from './room'
import './PetStage.css'

declare global {
  /** The running pet, to look at it or start an act, and its time until it sleeps. */
  var __tavrinPet: DeskPet | undefined
  var __tavrinPetSleep: number | undefined
}

interface PetStageProps {
  typing: boolean
  /** There is a text, or something goes along with it. */
  content: boolean
}

const petWidth = (petRig.width * petStageHeight) / petRig.height
/** What stands above the message box can move without telling. */
const measureEvery = 450

/** The edge of the message box on which the desk pet lives. It follows the chat and draws itself. */
export const PetStage = memo(function PetStage({ typing, content }: PetStageProps) {
  const stage = useRef<HTMLDivElement>(null)
  const [pet, setPet] = useState<DeskPet>()
  const [pushed, setPushed] = useState(false)
  const phase = useStore(phaseOf)
  const currentId = useStore(state => state.currentId)
  const calm = useStore(({ settings }) => settings?.motion === 'reduced')
  const loop = useRef<Loop>(null)

  const measure = useEffectEvent(() => {
    const composer = stage.current?.parentElement
    if (document.hidden || !stage.current || !composer) return
    setPushed(isFieldPushedDown(composer))
    const width = roomForPet(stage.current, composer, petWidth)
    stage.current.style.width = `${width}px`
    stage.current.classList.toggle('away', width < petWidth || isOverText(composer))
    pet?.measure()
    loop.current?.lookAgain()
  })

  useEffect(() => {
    if (!stage.current) return
    measure()
    const made = new DeskPet(partsOf(stage.current), {
      height: petStageHeight,
      calm: isReducedMotion(),
      sleepAfter: globalThis.__tavrinPetSleep,
    })
    globalThis.__tavrinPet = made
    setPet(made)
    const running = keepGoing(made, stage.current)
    loop.current = running
    const stopMeasuring = everyWhileSeen(measureEvery, () => measure())
    const sizes = new ResizeObserver(() => measure())
    if (stage.current.parentElement) sizes.observe(stage.current.parentElement)
    return () => {
      running.end()
      sizes.disconnect()
      stopMeasuring()
      if (globalThis.__tavrinPet === made) globalThis.__tavrinPet = undefined
    }
  }, [])

  useEffect(() => pet?.setMood(phase ?? (typing ? 'typing' : 'idle')), [pet, phase, typing])
  useEffect(() => pet?.setContent(content || pushed), [pet, content, pushed])
  useEffect(() => pet?.setCalm(calm), [pet, calm])
  useEndOfTurn(phase, currentId, ok => pet?.done(ok))

  return (
    <div ref={stage} data-part="stage" className="pet-stage">
      <PetLayers onPat={() => pet?.pat()} />
    </div>
  )
})

function partsOf(stage: HTMLElement): PetParts {
  const found = petPartNames.map(name => [name, stage.querySelector(`[data-part="${name}"]`) ?? stage])
  return Object.fromEntries(found)
}

interface Loop {
  /** There may be something to see again. */
  lookAgain(): void
  end(): void
}

/** Frames while there is something to see, and what the pet has to know of the window. */
function keepGoing(pet: DeskPet, stage: HTMLElement): Loop {
  const listening = new AbortController()
  const options = { signal: listening.signal, passive: true }
  window.addEventListener('pointermove', event => pet.setPointer(event.clientX, event.clientY), options)
  window.addEventListener('resize', () => pet.measure(), options)
  stage.parentElement?.addEventListener('input', () => pet.key(), options)
  let frame = 0
  let pause: ReturnType<typeof setTimeout> | undefined
  let rests = false
  const next = () => {
    // Nobody who works in another program needs to see it breathe.
    rests = stage.classList.contains('away') || (pet.asleep && !document.hasFocus())
    if (rests) return
    frame = requestAnimationFrame(time => {
      pet.frame(time)
      if (pet.pause) pause = setTimeout(next, pet.pause)
      else next()
    })
  }
  const lookAgain = () => rests && next()
  window.addEventListener('focus', lookAgain, options)
  next()
  return {
    lookAgain,
    end() {
      cancelAnimationFrame(frame)
      clearTimeout(pause)
      listening.abort()
    },
  }
}

/** What the running answer does: the last thing in it is text, or it isn't. */
function phaseOf(state: RendererState): 'talk' | 'think' | null {
  const { currentId, streaming } = state
  if (currentId === null || !streaming[currentId]) return null
  const last = shownAnswer(state)?.parts.at(-1)
  // The length first: to read a long text that has just grown, all of it is copied.
  return last?.type === 'text' && (last.text.length > 100 || last.text.trim()) ? 'talk' : 'think'
}

function shownAnswer(state: RendererState): MessageVariant | undefined {
  const message = currentConversation(state)?.messages.at(-1)
  return message?.role === 'assistant' ? activeVariant(message) : undefined
}

/** Tells how a turn of the open conversation ended. A stopped one is no news. */
function useEndOfTurn(phase: string | null, currentId: string | null, report: (ok: boolean) => void): void {
  const last = useRef({ phase, currentId })
  const tell = useEffectEvent(report)
  useEffect(() => {
    const ended = last.current.phase !== null && phase === null && last.current.currentId === currentId
    last.current = { phase, currentId }
    const status = ended && shownAnswer(getStoreState())?.status
    if (status === 'done' || status === 'error') tell(status === 'done')
  }, [phase, currentId])
}
