import { isQueued, type MessageVariant, type TextPart } from '../../../shared/chat/conversation'
import { plainPreview } from '../../../shared/texts/plain-preview'
import { translate } from '../../../shared/texts/translate'
import { toolStepTitle } from '../../content/steps/step-title'

/** Whoever wants more goes to the answer itself, which has headings, lists and tables to go by. */
const mostSpoken = 1200
/** So much has to come before a long text is looked at again. */
const nextLook = 400

/** Finds what is to be read out of an answer while it is written: each text once, when all that is read of it is there. */
export class ToldTexts {
  private variant: string | undefined
  /** So many of its parts are dealt with. */
  private parts = 0
  /** It was seen while it was written. Others are only looked at again. */
  private live = false
  /** How long the growing text was when it was last looked at. */
  private looked = 0
  private work = ''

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

    const texts: string[] = []
    for (; this.parts < parts.length; this.parts++) {
      const part = parts[this.parts]
      if (part?.type === 'text') {
        if (streaming && this.parts === parts.length - 1 && !this.isLong(part)) return texts
        this.looked = 0
        texts.push(spoken(part.text))
      } else if (part?.type === 'reasoning' && this.parts === 0) texts.push(translate('正在思考'))
    }
    if (!streaming) texts.push(ending(variant, texts.length > 0))
    return texts.filter(text => text !== '')
  }

  /** What goes on when nothing was told for a while. The same work is named once. */
  afterSilence(variant: MessageVariant): string[] {
    const before = this.work
    this.work = workOf(variant)
    return this.work === '' || this.work === before ? [] : [this.work]
  }

  /** All that will be read of it is there, though it still grows. */
  private isLong({ text }: TextPart): boolean {
    if (text.length < Math.max(mostSpoken, this.looked + nextLook)) return false
    this.looked = text.length
    return plainPreview(text, Infinity).length > mostSpoken
  }
}

function spoken(markdown: string): string {
  const text = plainPreview(markdown, Infinity)
  if (text.length <= mostSpoken) return text
  const start = text.slice(0, mostSpoken)
  const [sentences = start] = /^.*(?:[。！？]|[.!?](?= ))/.exec(start) ?? []
  return `${sentences} ${translate('其余的在对话里。')}`
}

/** An answer whose last words are just being told needs no other end, and an error has its card. */
function ending({ status, parts }: MessageVariant, endsWithWords: boolean): string {
  if (status === 'stopped') return translate('已停止生成')
  if (status === 'error' || endsWithWords) return ''
  return translate(parts.at(-1)?.type === 'ask' ? '生成视频前，还需要确认这几项' : '做完了')
}

function workOf({ parts, status, progress }: MessageVariant): string {
  const last = parts.findLast(part => !isQueued(part))
  if (status !== 'streaming') return ''
  if (last?.type === 'text') return translate('回答')
  if (last?.type !== 'tool') return progress?.label || translate('正在思考')
  return last.status === 'waiting' ? '' : toolStepTitle(last.name, last.args, last.meta)
}
