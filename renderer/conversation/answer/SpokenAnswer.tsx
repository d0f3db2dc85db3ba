import { useEffect, useEffectEvent, useState } from 'react'
import { activeVariant, type Conversation } from '../../../shared/chat/conversation'
import { textLanguage } from '../../content/texts/text-language'
import { ToldTexts } from './told-texts'

/** Screen readers fetch a text some time after it came. Then it goes, or it would be found once more below the chat. */
const keptMs = 10_000
/** After so long without a word, one wants to know whether anything goes on. */
const silenceMs = 30_000

/** Has a screen reader say what the model writes. The drawn answer can't: it grows by a few letters at a time. */
export function SpokenAnswer({ conv }: { conv: Conversation }) {
  const [told] = useState(() => new ToldTexts())
  const [said, setSaid] = useState<{ number: number; texts: string[] }>({ number: 0, texts: [] })
  const message = conv.messages.at(-1)
  const variant = message?.role === 'assistant' ? activeVariant(message) : undefined
  const streaming = variant?.status === 'streaming'

  const say = useEffectEvent((texts: string[]) => {
    if (texts.length > 0) setSaid({ number: said.number + 1, texts })
  })
  const breakSilence = useEffectEvent(() => variant && say(told.afterSilence(variant)))
  useEffect(() => {
    if (variant) say(told.next(variant))
  }, [variant, told])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the silence begins anew after each word
  useEffect(() => {
    if (!streaming) return
    const timer = setInterval(breakSilence, silenceMs)
    return () => clearInterval(timer)
  }, [streaming, said.number])
  useEffect(() => {
    if (said.texts.length === 0) return
    const timer = setTimeout(() => setSaid(({ number }) => ({ number, texts: [] })), keptMs)
    return () => clearTimeout(timer)
  }, [said])

  return (
    <div className="only-spoken" role="log">
      {said.texts.map((text, i) => (
        <p key={`${said.number} ${i}`} lang={textLanguage(text)}>
          {text}
        </p>
      ))}
    </div>
  )
}
