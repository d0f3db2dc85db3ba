/*
 * Lets the user set a model's context window by a fixed choice or a typed number, or leave it to
 * be worked out. An undefined context on the model means automatic. Changes go to the parent as
 * partial patches, and only the text of the number field is kept here, so the handlers must keep
 * that text in step with the choices.
 */
import { useState } from 'react'
import { formatTokenCount, resolveContextWindow } from '../../../shared/models/context-window'
import type { ModelEntry } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { contextSourceLabels } from '../../content/power/labels'
import { classNames } from '../../kit/class-names'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { TextInput } from '../../kit/forms/TextInput'

const choices = [32_768, 131_072, 200_000, 1_000_000]
/**
 * The default turns an undefined context into 0, which is no choice.
 */
const isChoice = (tokens = 0) => choices.includes(tokens)

interface ContextWindowEditorProps {
  model: ModelEntry
  local: boolean
  onChange(patch: Partial<ModelEntry>): void
}

export function ContextWindowEditor({ model, local, onChange }: ContextWindowEditorProps) {
  const { context } = model
  // Resolved with the user's own value taken out, so the automatic option still shows what it
  // would give while, say, 200000 is picked.
  const automatic = resolveContextWindow({ ...model, context: undefined }, local)
  // Only the first render reads this. A context of 64000 starts as text in the field; 131072
  // starts with an empty field, since the segmented control already shows it.
  const [custom, setCustom] = useState(context === undefined || isChoice(context) ? '' : String(context))
  return (
    <div className="context-editor">
      <header>
        <h5>{translate('上下文窗口')}</h5>
        <small>
          {context === undefined
            ? translate('自动：{0}', translate(contextSourceLabels[automatic.from]))
            : translate('你填的')}
        </small>
        {context === undefined && automatic.from === 'learned' && (
          <button type="button" className="link-button" onClick={() => onChange({ learnedContext: undefined })}>
            {translate('忘掉实测值')}
          </button>
        )}
      </header>
      <div className="context-choices">
        <SegmentedControl
          value={String(context ?? 'auto')}
          options={[
            { value: 'auto', label: translate('自动 · {0}', formatTokenCount(automatic.tokens)) },
            ...choices.map(tokens => ({ value: String(tokens), label: formatTokenCount(tokens) })),
          ]}
          onChange={value => {
            // Otherwise a number typed earlier would stay beside the choice that replaced it.
            setCustom('')
            onChange({ context: value === 'auto' ? undefined : Number(value) })
          }}
        />
        <TextInput
          className={classNames('number', context !== undefined && !isChoice(context) && 'on')}
          inputMode="numeric"
          maxLength={10}
          value={custom}
          aria-label={translate('上下文窗口')}
          placeholder={translate('其他')}
          onChange={text => {
            // Pasted separators are dropped: "128,000" becomes "128000".
            const digits = text.replace(/\D/g, '')
            setCustom(digits)
            // Below 1000 the number counts as unfinished and the model stays automatic. Typing
            // 64000 gives undefined for 6, 64 and 640, then stores 6400 and 64000. An emptied
            // field gives Number('') = 0 and so returns to automatic.
            onChange({ context: Number(digits) >= 1000 ? Number(digits) : undefined })
          }}
          // Not while typing: 200000 may become 2000000.
          onBlur={() => isChoice(context) && setCustom('')}
        />
      </div>
      <p>
        {translate(
          '模型一次能读多少 token。全力档用到约八成才把较早的对话整理成摘要。填小了只是整理得早一些；填大了请求可能被拒，Tavrin 会记住服务商说的真实上限。',
        )}
      </p>
    </div>
  )
}
