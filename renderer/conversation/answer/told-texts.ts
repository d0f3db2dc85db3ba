import type { MessageVariant } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { plainPreview } from '../navigator/plain-preview'

/** Whoever wants more goes to the answer itself, which has headings, lists and tables to go by. */
const mostSpoken = 1200

/** Finds what is to be read out of an answer while it is written: each text once, and when it is complete. */
export class ToldTexts {
  private variant: string | undefined
  /** So many of its parts are dealt with. */
  private parts = 0
  /** It was seen while it was written. Others are only looked at again. */
  private live = false

  /** What is new since the last look. */
  next(variant: MessageVariant): string[] {
    const { id, parts, status } = variant
    const streaming = status === 'streaming'
    if (this.variant !== id) {
      this.variant = id
      this.parts = Math.max(0, parts.length - 1)
      this.live = streaming
    }
    if (!this.live) return []
    this.live = streaming

    const complete = streaming && parts.at(-1)?.type === 'text' ? parts.length - 1 : parts.length
    const texts: string[] = []
    for (; this.parts < complete; this.parts++) {
      const part = parts[this.parts]
      if (part?.type === 'text') texts.push(spoken(part.text))
      else if (part?.type === 'reasoning' && this.parts === 0) texts.push(translate('正在思考'))
    }
    if (!streaming) texts.push(ending(variant))
    return texts.filter(text => text !== '')
  }
}

function spoken(markdown: string): string {
  const text = plainPreview(markdown, mostSpoken)
  return text.length > mostSpoken ? `${text} ${translate('其余的在对话里。')}` : text
}

/** An answer that ends with words needs no other end, and an error has its card. */
function ending({ status, parts }: MessageVariant): string {
  if (status === 'stopped') return translate('已停止生成')
  const last = parts.at(-1)?.type
  if (status === 'error' || last === 'text') return ''
  return translate(last === 'ask' ? '生成视频前，还需要确认这几项' : '做完了')
}
